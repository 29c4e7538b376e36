import { ref, type ShallowRef } from 'vue'
import type VideoView from '@/kit/views/VideoView.vue'

/** What the user wants and gets. "loading" becomes "playing" as soon as there is enough to play. */
type PlaybackState = 'loading' | 'playing' | 'paused' | 'failed'

/** The playback of one `VideoView`: `<VideoView ref="player" v-on="events" />`. */
export function usePlayback(player: Readonly<ShallowRef<InstanceType<typeof VideoView> | null>>) {
  const state = ref<PlaybackState>('paused')
  /** In seconds. */
  const position = ref(0)
  const duration = ref(0)
  const isWide = ref(false)

  /** Loads the video again. It goes on at `position`. */
  function load(isPlaying: boolean): void {
    state.value = isPlaying ? 'loading' : 'paused'
    player.value?.reload()
  }

  function play(): void {
    state.value = 'loading'
    player.value?.play()
  }

  function pause(): void {
    if (state.value !== 'failed') state.value = 'paused'
    player.value?.pause()
  }

  function seek(seconds: number): void {
    position.value = seconds
    player.value?.seek(seconds)
  }

  const elementOf = ({ target }: Event) => target as HTMLVideoElement
  const events = {
    loadedmetadata(event: Event) {
      const video = elementOf(event)
      duration.value = Number.isFinite(video.duration) ? video.duration : 0
      isWide.value = video.videoWidth > video.videoHeight
      if (position.value) seek(position.value)
      if (state.value === 'loading') play()
    },
    timeupdate(event: Event) {
      const { readyState, currentTime } = elementOf(event)
      // A reload starts with a report of 0.
      if (readyState) position.value = currentTime
    },
    waiting() {
      if (state.value === 'playing') state.value = 'loading'
    },
    playing() {
      state.value = 'playing'
    },
    /** Phones pause videos themselves, for example for a call. */
    pause,
    canplay(event: Event) {
      // The browser has refused to play without a tap.
      if (state.value === 'loading' && elementOf(event).paused) state.value = 'paused'
    },
    error() {
      state.value = 'failed'
    },
  }

  return { state, position, duration, isWide, events, load, play, pause, seek }
}
