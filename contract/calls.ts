import type { DeviceCalls, StorageCalls } from './device'
import type { InheritanceCalls } from './inheritance'
import type { KeyDayCalls, KeyDayCategoryCalls } from './key-days'
import type { AssistantCalls, MomentCalls, TagCalls } from './moments'
import type { PeopleCalls } from './people'
import type { PlaceCalls } from './places'
import type { ProfileCalls } from './profile'
import type { SearchCalls } from './search'
import type { SessionCalls } from './session'
import type { StoryCalls } from './stories'
import type { TopicCalls } from './topics'
import type { VaultCalls, VaultItemCalls } from './vault'

/** Every call of the backend by its path behind `API_PREFIX`. */
export interface Calls
  extends
    SessionCalls,
    DeviceCalls,
    StorageCalls,
    MomentCalls,
    TagCalls,
    AssistantCalls,
    KeyDayCalls,
    KeyDayCategoryCalls,
    VaultCalls,
    VaultItemCalls,
    StoryCalls,
    SearchCalls,
    PeopleCalls,
    TopicCalls,
    PlaceCalls,
    InheritanceCalls,
    ProfileCalls {}

export type Path = keyof Calls
export type RequestOf<P extends Path> = Calls[P]['request']
export type AnswerOf<P extends Path> = Calls[P]['answer']
