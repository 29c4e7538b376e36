/** Forms that many records share. A record's fields may all be missing: whoever reads one says what then holds. */

/** One of the values of an enumeration such as `GENDER`. */
export type ValueOf<Enumeration> = Enumeration[keyof Enumeration]

/** A number, or the same as digits. */
export type Count = number | string

/** Unix seconds, or the same as digits. */
export type Time = number | string

/** What a call takes and what it answers. */
export interface Call<Request = object, Answer = object> {
  request: Request
  answer: Answer
}

/** `cursor` is empty for the first page, then the `next_cursor` of the page before. */
export interface PageRequest {
  cursor?: string | number
  limit?: Count
}

/** An empty or missing `next_cursor` marks the last page. */
export interface PageAnswer {
  next_cursor?: string
}

/** Something that the owner may share with heirs. */
export interface Shareable {
  id?: string
  name?: string
  is_inherit?: boolean
}
