import { REASON } from '../../../contract/envelope'
import type { LoginResult, SessionUser } from '../../../contract/session'
import { addAccount } from '../../records/accounts'
import type { Backend } from '../../records/backend'
import type { Account, Session } from '../../records/records'
import { hashOf, newId, newToken, readJwt, signJwt } from '../../records/secrets'
import { removeWithAll } from '../../records/state'
import type { Caller } from '../call'
import { Refusal, signedOut } from '../refusal'

const REFRESH_LIFE = 30 * 24 * 3600
/** A refresh token that was used stays good for so long, in case its answer got lost. */
const USED_REFRESH_LIFE = 60

interface AccessPayload {
  session: string
  generation: number
  iat: number
  exp: number
}

/** The session of an "Authorization" header; none when it is missing or has run out. */
export function sessionOf(backend: Backend, authorization: string): Session | undefined {
  const { state } = backend
  const payload = readJwt(authorization.replace(/^Bearer /, ''), state.settings.token_secret) as
    AccessPayload | undefined
  const session = payload && state.sessions.get(payload.session)
  if (session?.is_invalid) throw new Refusal(401, '登录已失效，请重新登录', REASON.TOKEN_INVALID)
  const isGood = payload && payload.exp * 1000 > backend.now() && payload.generation === session?.generation
  return isGood ? session : undefined
}

function newTokens({ state, now }: Caller, session: Session) {
  const payload: AccessPayload = {
    session: session.id,
    generation: session.generation,
    iat: now,
    exp: now + state.settings.access_life,
  }
  const refresh_token = newToken()
  const expires_at = now + REFRESH_LIFE
  state.sessions.change(session.id, { expires_at })
  state.refreshTokens.add({ id: hashOf(refresh_token), session: session.id, expires_at })
  return { access_token: signJwt(payload, state.settings.token_secret), refresh_token }
}

export function refresh(caller: Caller, token: string) {
  const { state, now } = caller
  const known = state.refreshTokens.get(hashOf(token))
  const session = known && state.sessions.get(known.session)
  if (!session) throw signedOut()
  const expires_at = Math.min(known.expires_at, now + USED_REFRESH_LIFE)
  state.refreshTokens.change(known.id, { expires_at })
  return newTokens(caller, session)
}

export const sessionUser = ({ id, username, avatar, phone }: Account): SessionUser => ({
  id,
  username,
  avatar,
  phone,
})

/** Signs in by phone number. An unknown one is registered, an account that is closing is taken back. */
export function signIn(caller: Caller, phone: string): LoginResult {
  const { state, now } = caller
  const known = state.accounts.find((account) => account.phone === phone)
  const account = known ?? addAccount(state, phone, now)
  if (account.closes_at) state.accounts.change(account.id, { closes_at: undefined })
  const session = state.sessions.add({ id: newId(), owner: account.id, generation: 1, expires_at: now })
  return { ...newTokens(caller, session), user: sessionUser(account), is_new_user: !known }
}

/** Ends the user's sessions with their tokens, opened vaults and push registrations. */
export function signOutEverywhere({ state, user }: Caller): void {
  for (const session of state.sessions.filter(({ owner }) => owner === user.id))
    removeWithAll(state, session.id)
}
