/** What the services remember, record by record. Times are unix seconds, with a fraction where lists are sorted by them. */
import type { UpdateCheckResponse } from '../../contract/device'
import type { KeyDay, KeyDayCategoryType } from '../../contract/key-days'
import type { MomentMedia } from '../../contract/moments'
import type { SelectedLocation } from '../../contract/places'
import type { Company, DisplayType, Gender, ProfileLocation, ProfileSchool } from '../../contract/profile'
import type { SearchKeywordBiz } from '../../contract/search'
import type { SafeBoxAttachment, SafeBoxFileTemplateType, SafeBoxMedia } from '../../contract/vault'

export interface Stored {
  id: string
}

/** `owner` is the account that may change the record. */
export interface Owned extends Stored {
  owner: string
}

/** The owner sees these in an order of his own, and may share them with his heirs. */
export interface Arranged extends Owned {
  name: string
  position: number
  is_inherit: boolean
}

/** Lies under tags, in a category or in a folder, by which its owner shares it with his heirs. */
export interface Sorted extends Owned {
  /** No heir saw it before its tag, category or folder was deleted: none does until its owner moves or shares it. */
  is_withheld: boolean
}

/** What the services have once: what tests may turn, keys, and answers that a test has set. */
export interface Settings extends Stored {
  /** Codes that are sent differ, else they are "1234" and "123456". */
  random_codes: boolean
  /** Seconds. */
  access_life: number
  credential_life: number
  recognition_ms: number
  channel_visible: boolean
  counts: 'number' | 'text' | 'missing'
  key_form: 'der' | 'bare'
  /** Milliseconds between the wall clock and the clock of the services. */
  clock_offset: number
  sealing_key: string
  token_secret: string
  update?: UpdateCheckResponse
  unread_count?: number
}

/** What a call with an idempotency key was answered. */
export interface GivenAnswer extends Owned {
  answer: object
  expires_at: number
}

// People

export interface Account extends Stored {
  phone: string
  username: string
  avatar: string
  desc: string
  gender: Gender
  created_at: number
  /** There from the verification on. */
  real_name?: { name: string; id_card: string }
  location: ProfileLocation
  schools: ProfileSchool[]
  occupation: string
  current_company: Company
  hobbies: string[]
  display_types: DisplayType[]
  /** The place last reported by the phone. */
  current_location?: SelectedLocation
  /** The closing account ends then, unless its owner signs in before. */
  closes_at?: number
  /** The heirs also get what has no tag, or no category. */
  shares_untagged: boolean
  shares_uncategorised: boolean
  /** When the user last looked at these. */
  seen: { fans: number; follow_feed: number; notifications: number }
}

export interface Follow extends Owned {
  followed: string
  created_at: number
}

export interface SearchKeyword extends Owned {
  biz: SearchKeywordBiz
  keyword: string
}

export interface College extends Stored {
  name: string
}

export interface Feedback extends Owned {
  content: string
  created_at: number
}

// Session

/** What has run out is removed before the next call is answered. */
interface Expiring extends Stored {
  expires_at: number
}

export interface Session extends Owned, Expiring {
  /** Access tokens of an earlier generation are refused. */
  generation: number
  /** Set by a test: every call is told that the token is invalid. */
  is_invalid?: boolean
}

/** `id` is the token's hash, as for all tokens here. */
export interface RefreshToken extends Expiring {
  session: string
}

/** `id` names the kind of the code and where it was sent. */
export interface Code extends Expiring {
  code: string
  /** Who asked for it, when signed in. */
  owner?: string
  wrong_tries: number
}

/** Proves that its owner gave the right code a moment ago. */
export interface OneTimeToken extends Owned, Expiring {
  purpose: 'phone' | 'vault'
}

export interface Device extends Owned {
  session: string
  model: string
}

/** What a real service would have sent. */
export interface Message extends Stored {
  way: 'sms' | 'email' | 'push' | 'call'
  to: string
  text: string
  code?: string
  created_at: number
}

/** A card that greets its owner at the start of the app. */
export interface Greeting extends Owned {
  title: string
  content: string
  icon: string
  /** How often it was answered. */
  answered: number
}

// Moments and stories

export interface StoredMoment extends Sorted {
  title: string
  content: string
  is_plain_content: boolean
  init_has_media: boolean
  media: MomentMedia
  location?: SelectedLocation
  tags: string[]
  topics: string[]
  is_public: boolean
  is_featured: boolean
  read_count: number
  created_at: number
  published_at: number
  moment_time: number
}

export interface StoredTopic extends Stored {
  name: string
  desc: string
  icon_url: string
  image_url: string
  hot_value: number
  read_count: number
  created_at: number
}

export interface TopicFollow extends Owned {
  topic: string
  /** Newer stories of the topic are new to the follower. */
  seen_at: number
}

/** One like, collection or report of a moment. */
export interface Reaction extends Owned {
  moment: string
  created_at: number
}

export interface Comment extends Owned {
  moment: string
  /** The comment under which a reply stands. */
  parent?: string
  /** Whom a reply answers, when that is itself a reply. */
  reply_user?: string
  content: string
  created_at: number
}

export interface CommentLike extends Owned {
  comment: string
}

export interface ImageTask extends Owned {
  created_at: number
}

// Key days

export interface StoredKeyDay
  extends Sorted, Required<Omit<KeyDay, 'id' | 'category' | 'time_display' | 'end_time' | 'reminder'>> {
  end_time?: string
  reminder?: KeyDay['reminder']
  category?: string
  created_at: number
  /** The texts given to the recognition so far. */
  texts: string[]
  /** When each of them was given, in seconds: "明天" counts from then. */
  said_at?: number[]
  /** What the recognition asks for. */
  ask?: string
  /** Whether a sentence has spoken of its reminder since it was made. */
  is_reminder_said?: boolean
  /** What a reworked key day was before, for a cancel. */
  before?: StoredKeyDay
}

/** One that is running; `id` is the key day's. */
export interface Recognition extends Stored {
  ends_at: number
}

export interface StoredCategory extends Arranged {
  type: KeyDayCategoryType
}

// Vault

/** One for each user who has set a password; `id` is the account's. */
export interface Vault extends Stored {
  password_hash: string
  wrong_tries: number
  locked_until: number
}

export interface VaultToken extends Owned, Expiring {
  session: string
}

export interface StoredFolder extends Arranged {
  is_default: boolean
}

export interface VaultItem extends Sorted {
  folder: string
  title: string
  content: string
  template_type: SafeBoxFileTemplateType
  /** Addresses stand here without a query. */
  medias: SafeBoxMedia[]
  files: SafeBoxAttachment[]
  created_at: number
}

/** A file of the object storage; `id` is its key. */
export interface StoredObject extends Owned {
  is_vault: boolean
  mime: string
  size: number
  /** A picture of the seed, drawn when first looked at. */
  drawing?: string
  /** What the text recognition finds in the picture. */
  text?: string
}

// Inheritance: the range is told by `is_inherit` of tags, folders and categories, and by `shares_…` of the account

export interface StoredHeir extends Owned {
  username: string
  phone: string
  email: string
  avatar: string
}

/**
 * An owner's inheritance, handed over to one heir; `id` is the hash of the code that he received. Among the heir's
 * relations it bears the owner's id.
 */
export interface HandOver extends Owned {
  heir: string
  /** The number or address to which the code was sent, or that the heir has proved. */
  contact?: string
  /** The account that the heir has bound. */
  user?: string
}

/** An inherit token: `user` may see what `owner` shares, as long as the heir is one. */
export interface Grant extends Owned {
  heir: string
  user: string
}
