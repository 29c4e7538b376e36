import { isDeepStrictEqual } from 'node:util'
import type { AnswerOf, Path, RequestOf } from '../../contract/calls'
import type { Backend } from '../records/backend'
import type { Account, Owned, Session, VaultToken } from '../records/records'
import { hashOf } from '../records/secrets'
import type { State } from '../records/state'
import type { Table } from '../records/table'
import { type Form, type Forms, type Read, record } from './forms'
import { notFound, signedOut } from './refusal'

/** Who makes a call, and what he may touch. */
export class Caller {
  /** Unix seconds. */
  readonly now: number
  /** The same to the fraction: what lists are sorted by, so that two things of one second keep their order. */
  readonly instant: number
  readonly state: State

  constructor(
    readonly backend: Backend,
    readonly headers: Headers,
    readonly session?: Readonly<Session>,
    /** Whose inheritance the caller's inherit token opens. */
    readonly testator?: Readonly<Account>,
    /** This call shows what the testator shares, in place of the caller's own. */
    readonly isHeir = false,
  ) {
    this.instant = backend.now() / 1000
    this.now = Math.floor(this.instant)
    this.state = backend.state
  }

  /** The signed-in user; a call without one ends here. */
  get user(): Readonly<Account> {
    const user = this.session && this.state.accounts.get(this.session.owner)
    if (!user) throw signedOut()
    return user
  }

  /** Whose records a reading call answers: the user's own, or the testator's. */
  get owner(): Readonly<Account> {
    return this.isHeir ? this.testator! : this.user
  }

  /** There while the user has his vault open. */
  get vaultToken(): Readonly<VaultToken> | undefined {
    const token = this.state.vaultTokens.get(hashOf(this.headers.get('safe-box-token') ?? ''))
    return token?.owner === this.user.id ? token : undefined
  }

  /** A record of the user. Another's is answered like an unknown one. */
  own<R extends Owned>(table: Table<R>, id: string): Readonly<R> {
    const found = table.get(id)
    if (found?.owner !== this.user.id) throw notFound()
    return found
  }

  /** Notes up to when the user has looked at something. */
  see(times: Partial<Account['seen']>): void {
    const seen = { ...this.user.seen, ...times }
    if (!isDeepStrictEqual(seen, this.user.seen)) this.changeUser({ seen })
  }

  changeUser(changes: Partial<Account>): void {
    this.state.accounts.change(this.user.id, changes)
  }
}

/** A call without an answer's fields may return nothing. */
type Given<P extends Path> = [keyof AnswerOf<P>] extends [never] ? void : AnswerOf<P>

export type FormsOf<Request> = { [Field in keyof Required<Request>]: Form<Request[Field]> }

export interface Handler<P extends Path = Path> {
  read: (request: unknown) => object
  answer: (request: never, caller: Caller) => unknown
  /** For the compiler only: by it `call` knows whose forms and answer to expect. */
  path?: P
}

/** A family of calls: each that the contract names, once. */
export type Handlers<Family> = { [P in keyof Family & Path]: Handler<P> }

/**
 * One call: the form of each field, and what is done. The contract checks both. Who may make the call stands in
 * `rights.ts`; when `answer` begins, that is settled and the request is well formed.
 */
export const call = <P extends Path, F extends FormsOf<RequestOf<P>> & Forms>(
  forms: F,
  answer: (request: Read<F>, caller: Caller) => Given<P>,
): Handler<P> => ({ read: record(forms), answer })
