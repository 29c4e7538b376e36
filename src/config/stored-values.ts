import type { Size } from '@/kit/media'
import type { IgnoredVersion, PendingUpdate } from '@/utils/app-update/records'
import type { ScopedCacheEntry } from '@/utils/cache-scope'
import type { KeyDayCategory, KeyDayListPage } from '@/utils/key-day/records'
import type { StoredSession } from '@/utils/logout-state'
import type { MomentEditorDraft } from '@/utils/moment/editor-draft'
import type { HomePage, MomentPage } from '@/utils/moment/records'
import type { ShareStoryData } from '@/utils/moment/share-story'
import type { StoryDetailCacheEntry } from '@/utils/moment/story-cache'
import type { PickerOptions } from '@/utils/picker/options'
import type { StartupAuthMethod } from '@/utils/session/startup-password'
import type { SiteNotification } from '@/utils/site-notification'

/** All values that the app stores on the phone, by key. Times are in ms, switches are the texts "true" and "false". */
declare module '@/kit/storage' {
  interface StoredValues {
    /** The session, saved by the store "user". Older versions used "varnel-user". */
    user: string | StoredSession
    'varnel-user': string | StoredSession

    'varnel:privacy:consent': string
    'varnel:privacy:consent_at': string
    'varnel:privacy:consent_source': string

    'varnel:startup:routing_at': string
    'varnel:startup:restore_url': string
    'varnel:startup:restore_at': string
    'varnel:startup:push_permission_requested': boolean
    'varnel:logout:restart_guard_at': string
    'varnel:logout:message': string
    'varnel:logout:unfinished': string

    'varnel:settings:background_auth_enabled': string
    'varnel:settings:startup_auth_method': StartupAuthMethod
    /** The key ends with a colon and the user's id. */
    [hash: `varnel:settings:startup_password_hash${string}`]: string
    [hasUnlocked: `varnel:settings:biometric_proven${string}`]: string

    'varnel:device:oaid': string
    'varnel:app:channel': string
    'varnel:channel:is_visible': string
    'varnel:inherit:mode': string
    encryption_server_public_key: string
    ENABLE_MOCK: unknown

    [homePage: `varnel:home_page:${string}`]: ScopedCacheEntry<HomePage>
    [momentList: `varnel:home_moment_list:${string}`]: ScopedCacheEntry<MomentPage>
    /** The first page of each feed of stories. */
    [feed: `varnelListMomentsSocial_${string}`]: ScopedCacheEntry<MomentPage>
    /** All stories that the user likes or has collected, as far as he has scrolled. */
    [collection: `varnel:settings:collection:${string}`]: ScopedCacheEntry<MomentPage>
    'varnel:story:current_city': string
    [categories: `varnel:key_day:categories:${string}`]: ScopedCacheEntry<KeyDayCategory[]>
    [keyDays: `varnel:key_day:list:${string}`]: ScopedCacheEntry<KeyDayListPage>
    /** Whether spoken key days are sent at once: "direct" or "chain". */
    'varnel:keyday-v3:create:voice-mode': string
    [story: `varnel:story_detail:${string}`]: StoryDetailCacheEntry
    key_day_v3_last_tab: string
    has_shown_keyday_private_guide_v2: string
    has_shown_keyday_private_guide_v3: string
    'varnel:media_sizes': [address: string, size: Size][]

    'varnel:update:pending': PendingUpdate
    'varnel:update:ignored': IgnoredVersion

    /** 0 to 100, until the download with this id has ended. */
    [download: `tos_download_progress_${string}`]: number

    /** Data that one page leaves for the next. */
    SHARE_STORY_DATA: ShareStoryData
    /** Followed by a colon and the id of another user, whose draft was put aside. */
    [draft: `MOMENT_EDITOR_DRAFT_${string}`]: MomentEditorDraft
    temp_picker_options: PickerOptions
    temp_notification_data: SiteNotification

    analytics_debug_mode: string
    analytics_device_id: string
    /** The user's last answer to a permission dialog: 1 granted, 0 refused, -1 refused permanently. */
    [permission: `permissionStatus_${string}`]: number
  }
}
