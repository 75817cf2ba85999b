import { computed, nextTick, ref } from 'vue'
import { rpxToPx } from '@/host/system'

/** How far the page scrolls until its tabs stand below the navigation bar, and over which last part they fade in. rpx */
const PINNED_AT = 160
const FADE = 48

/** The home's tabs stay in sight: from some point on they are pinned at the top. */
export function usePinnedTabs() {
  /** px */
  const position = ref(0)
  /** binds the scroll area; only a change moves it */
  const scrollTop = ref<number>()
  const pinProgress = computed(() =>
    Math.min(1, Math.max(0, (position.value - rpxToPx(PINNED_AT - FADE)) / rpxToPx(FADE))),
  )
  const isPinned = computed(() => pinProgress.value === 1)

  /** Runs a step that changes what lies below the tabs, and leaves the tabs where they are. */
  async function keepPlace(step: () => void): Promise<void> {
    const place = isPinned.value ? Math.max(position.value, rpxToPx(PINNED_AT)) : position.value
    step()
    scrollTop.value = undefined
    await nextTick()
    scrollTop.value = place
  }

  return { position, scrollTop, pinProgress, isPinned, keepPlace }
}
