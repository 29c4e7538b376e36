import { arrivedVersions, lastKnownVersion } from '../save-questions'
import { type MomentFields, versionOf } from './fields'

/** What an editor knows of the stored moment, to tell what it has sent itself from what another phone has changed. */
export interface KnownVersions {
  /** The stored moment at the last look; missing if it isn't known to be stored. */
  seen?: MomentFields
  /** Sent since the last look without an answer: the service may have it. */
  sent?: MomentFields
}

/**
 * Looks at what the service has now. `before` is the last version that was known until then: where the stored one
 * differs, another phone has changed it. `removed` are the photos and videos whose files it has deleted.
 */
export function lookAgain({ seen, sent }: KnownVersions, stored: MomentFields) {
  // A new moment is found by what was sent. One from an earlier visit is taken as it is.
  const loaded = seen ?? sent ?? stored
  const known = { loaded, sent: sent && [sent], stored }
  const before = lastKnownVersion(known, versionOf)
  const kept = stored.selectedMedia.map(({ url }) => url)
  const removed = [before, ...arrivedVersions(known, versionOf)]
    .flatMap(({ selectedMedia }) => selectedMedia)
    .filter(({ url }) => !kept.includes(url))
  return { before, removed }
}
