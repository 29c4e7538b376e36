/** How records begin. Those that were saved before a field existed get it from here too. */
import {
  DAY_TYPE,
  KEY_DAY_AI_STATUS,
  KEY_DAY_CATEGORY_TYPE,
  KEY_DAY_TYPE,
  RECURRENT,
} from '../../contract/key-days'
import { GENDER } from '../../contract/profile'
import { SAFE_BOX_FILE_TEMPLATE_TYPE } from '../../contract/vault'
import type {
  Account,
  Arranged,
  Settings,
  StoredCategory,
  StoredFolder,
  StoredHeir,
  StoredKeyDay,
  StoredMoment,
  VaultItem,
} from './records'

/** All fields but those that tell one record from another. */
type Blank<Record, Own extends keyof Record> = Omit<Record, Own>

/** What tests may turn; a real service has these in its configuration. */
export const blankSettings: Blank<Settings, 'id' | 'sealing_key' | 'token_secret'> = {
  random_codes: false,
  access_life: 7200,
  credential_life: 3600,
  recognition_ms: 3000,
  channel_visible: true,
  counts: 'number',
  key_form: 'der',
  clock_offset: 0,
}

export const blankAccount: Blank<Account, 'id' | 'phone' | 'created_at'> = {
  username: '',
  avatar: '',
  desc: '',
  gender: GENDER.UNKNOWN,
  location: {},
  schools: [],
  occupation: '',
  current_company: {},
  hobbies: [],
  display_types: [],
  shares_untagged: false,
  shares_uncategorised: false,
  seen: { fans: 0, follow_feed: 0, notifications: 0 },
}

export const blankMoment: Blank<
  StoredMoment,
  'id' | 'owner' | 'created_at' | 'published_at' | 'moment_time'
> = {
  title: '',
  content: '',
  is_plain_content: true,
  init_has_media: false,
  media: {},
  tags: [],
  topics: [],
  is_public: false,
  is_featured: false,
  read_count: 0,
  is_withheld: false,
}

export const blankKeyDay: Blank<StoredKeyDay, 'id' | 'owner' | 'session_id' | 'created_at'> = {
  type: KEY_DAY_TYPE.UNKNOWN,
  title: '',
  content: '',
  location: '',
  day_type: DAY_TYPE.SOLAR,
  start_time: '',
  recurrent: RECURRENT.UNKNOWN,
  is_pin: false,
  is_private: 0,
  image_urls: [],
  ai_status: KEY_DAY_AI_STATUS.UNKNOWN,
  texts: [],
  is_withheld: false,
}

export const blankTag: Blank<Arranged, 'id' | 'owner' | 'name'> = {
  position: 0,
  is_inherit: false,
}

export const blankCategory: Blank<StoredCategory, 'id' | 'owner' | 'name'> = {
  ...blankTag,
  type: KEY_DAY_CATEGORY_TYPE.UNKNOWN,
}

export const blankFolder: Blank<StoredFolder, 'id' | 'owner' | 'name'> = { ...blankTag, is_default: false }

export const blankVaultItem: Blank<VaultItem, 'id' | 'owner' | 'folder' | 'created_at'> = {
  title: '',
  content: '',
  template_type: SAFE_BOX_FILE_TEMPLATE_TYPE.DEFAULT,
  medias: [],
  files: [],
  is_withheld: false,
}

export const blankHeir: Blank<StoredHeir, 'id' | 'owner' | 'username'> = { phone: '', email: '', avatar: '' }
