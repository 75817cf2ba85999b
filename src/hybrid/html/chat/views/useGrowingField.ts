import { onBeforeUnmount, onMounted, watch, type Ref, type ShallowRef } from 'vue'

/** The field is as high as its text, up to a few lines: also when the phone was turned, or the chat was covered meanwhile. */
export function useGrowingField(field: Readonly<ShallowRef<HTMLTextAreaElement | null>>, text: Ref<string>): void {
  function grow(): void {
    const { value: element } = field
    if (!element) return
    element.style.height = 'auto'
    const { scrollHeight } = element
    if (scrollHeight) element.style.height = `${scrollHeight}px` // it is 0 in a covered page
  }
  watch(text, grow, { flush: 'post' })
  onMounted(() => {
    grow()
    window.addEventListener('resize', grow)
  })
  onBeforeUnmount(() => window.removeEventListener('resize', grow))
}
