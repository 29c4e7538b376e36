import { lastKnownVersion, takeOverChanges } from '../save-questions'
import { type MomentFields, versionOf } from './fields'

/** What an editor page knows of the stored moment, to tell what it has sent itself from what another phone has changed. */
export class KnownVersions {
  /** Sent without an answer, in order: the service may have it. */
  readonly sent: MomentFields[] = []
  /** The stored moment without what was sent from here. */
  original: MomentFields | undefined

  /** `seen` is the stored moment at the last look; missing if none is known yet. */
  constructor(public seen?: MomentFields) {
    this.original = seen
  }

  /**
   * Looks at what the service has now. Returns the last version that was known before: where the stored one differs,
   * another phone has changed it.
   */
  look(stored: MomentFields): MomentFields {
    // A new moment is found by what was sent. One from an earlier visit is taken as it is.
    const loaded = this.seen ?? this.sent.at(-1) ?? stored
    const known = lastKnownVersion({ loaded, sent: this.sent, stored }, versionOf)
    const original = { ...stored }
    takeOverChanges(original, { loaded: known, stored: this.original ?? stored }, versionOf)
    this.seen = stored
    this.original = original
    return known
  }
}
