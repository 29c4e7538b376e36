/** The socket that rewrites a text while the user watches. */

export const AI_WRITING_PATH = '/varnel/v1/ai/polish'

export type AiWritingType = 'polish' | 'markdown'

/** Sent once, when the socket opens. */
export interface AiWritingRequest {
  content: string
  type: AiWritingType
}

/** "message" brings the next piece of text, "finish" or "done" ends it. */
export interface AiWritingEvent {
  event?: string
  data?: string
}
