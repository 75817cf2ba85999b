import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { formatDate } from '@/base/format'
import { oneAtATime, waitBriefly } from '@/base/lateAnswers'
import { resolveCdnUrl } from '@/base/media/cdn'
import { readStorage, writeStorage } from '@/base/storage'
import { after, every, now } from '@/host/clock'
import { log } from '@/host/log'
import { takeScreenTurn } from '@/host/screen'
import { fetchCurrentSplashScreen, type SplashImage, type SplashScreen } from '@/shared/cms/cms'
import { fetchSplash } from './splashFile'

const IMAGE_LIMIT = 5
/** ms that a picture may take before the next one has its turn */
const LOAD_TIMEOUT = 3000

const ONCE_A_DAY = 2
const ONCE = 3

export interface DisplayImage extends SplashImage {
  displayUrl: string
}

export type SplashState = ReturnType<typeof useSplashScreen>

/** Shown since the app started: nothing comes twice in one run, however often it may come. */
const shownSplashIds = new Set<string>()

const today = () => formatDate(now())

const normalizeAutoplaySeconds = (seconds = 3): number => Math.min(5, Math.max(2, Math.trunc(seconds)))

function toDisplayImages(images: SplashImage[]): DisplayImage[] {
  return images
    .slice(0, IMAGE_LIMIT)
    .map((image) => ({ ...image, displayUrl: resolveCdnUrl(image.imageUrl.trim()) }))
    .filter(({ displayUrl }) => displayUrl)
}

/**
 * The advertisement of one position: whether the buyer sees it now, which picture is up and for how long. What a tap on
 * a picture does is the page's business, and so is whether it still may come up when it is there.
 */
export function useSplashScreen(position: number, { mayShow }: { mayShow: () => boolean }) {
  const splashScreen = shallowRef<SplashScreen>()
  const displayImages = shallowRef<DisplayImage[]>([])
  const currentIndex = ref(0)
  const remainingSeconds = ref(0)
  const isVisible = ref(false)
  const hasInitialized = ref(false)
  const secondsPerImage = computed(() => normalizeAutoplaySeconds(splashScreen.value?.autoplaySeconds))

  let isPaused = false
  let isRecorded = false
  const loaded = new Set<number>()
  const failed = new Set<number>()

  /** Either the countdown of the picture or the wait for it. */
  let stopTimer = () => {}
  /** makes room for what comes up next */
  let leaveScreen = () => {}
  onScopeDispose(() => {
    stopTimer()
    leaveScreen()
  })

  const memoKey = ({ id }: SplashScreen) => `splash-screen:${position}:${id}`

  function isDue(screen: SplashScreen): boolean {
    const key = memoKey(screen)
    if (shownSplashIds.has(key)) return false
    if (screen.frequency === ONCE_A_DAY) return readStorage(key) !== today()
    return screen.frequency !== ONCE || readStorage(key) !== true
  }

  function record(): void {
    const screen = splashScreen.value
    if (!screen || isRecorded) return
    isRecorded = true
    const key = memoKey(screen)
    shownSplashIds.add(key)
    if (screen.frequency === ONCE_A_DAY) writeStorage(key, today())
    if (screen.frequency === ONCE) writeStorage(key, true)
  }

  /** True when there is something to show. Asks the server once; later calls tell whether it still shows. */
  const initialize = oneAtATime(async (): Promise<boolean> => {
    if (hasInitialized.value) return isVisible.value
    hasInitialized.value = true
    try {
      const screen = await fetchCurrentSplashScreen(position)
      if (!screen?.id || screen.position !== position) return false
      const images = toDisplayImages(screen.images)
      if (!images.length || !isDue(screen)) return false
      if (!(await waitBriefly(fetchSplash()))) return false // the buyer would see a white screen in its place
      leaveScreen = await takeScreenTurn()
      if (!mayShow()) {
        leaveScreen()
        hasInitialized.value = false
        return false
      }
      splashScreen.value = screen
      displayImages.value = images
      isVisible.value = true
      showImage(0)
      return true
    } catch (failure) {
      log('warn', `[SplashScreen] 获取投放位置 ${position} 广告失败:`, failure)
      return false
    }
  })

  function showImage(index: number): void {
    if (!displayImages.value[index]) return
    currentIndex.value = index
    remainingSeconds.value = secondsPerImage.value
    stopTimer()
    if (failed.has(index)) advance()
    else if (loaded.has(index)) countDown()
    else if (isVisible.value && !isPaused) stopTimer = after(LOAD_TIMEOUT, () => handleImageError(index))
  }

  function countDown(): void {
    stopTimer()
    if (!isVisible.value || isPaused) return
    remainingSeconds.value = secondsPerImage.value
    stopTimer = every(1000, () => {
      remainingSeconds.value--
      if (remainingSeconds.value <= 0) advance()
    })
  }

  function advance(): void {
    stopTimer()
    const next = displayImages.value.findIndex((_, i) => i > currentIndex.value && !failed.has(i))
    if (next === -1) finish(false)
    else showImage(next)
  }

  function handleImageLoad(index: number): void {
    loaded.add(index)
    failed.delete(index)
    record()
    if (index === currentIndex.value) countDown()
  }

  function handleImageError(index: number): void {
    failed.add(index)
    if (index === currentIndex.value) advance()
  }

  /** Unrecorded it may come again at the next start. */
  function finish(isSeen = true): void {
    if (!isVisible.value) return
    if (isSeen) record()
    isVisible.value = false
    stopTimer()
    leaveScreen()
  }

  const showSkip = computed(() => splashScreen.value?.showSkip === true)

  return {
    splashScreen,
    displayImages,
    currentIndex,
    remainingSeconds,
    totalRemainingSeconds: computed(() =>
      isVisible.value
        ? remainingSeconds.value + (displayImages.value.length - 1 - currentIndex.value) * secondsPerImage.value
        : 0,
    ),
    isVisible,
    hasInitialized,
    showSkip,
    initialize,
    finish,
    skip(): void {
      if (showSkip.value) finish()
    },
    pause(): void {
      if (!isVisible.value) return
      isPaused = true
      stopTimer()
      leaveScreen()
    },
    resume(): void {
      if (!isPaused) return
      isPaused = false
      if (isVisible.value) showImage(currentIndex.value)
    },
    handleImageLoad,
    handleImageError,
    handleSwiperChange(index: number): void {
      if (index !== currentIndex.value) showImage(index)
    },
  }
}
