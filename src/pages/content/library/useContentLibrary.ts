/*
 * Holds the category tree, the chosen category, the search word and the paged list of materials
 * for a library page. Categories load on request, as one level or two. Choosing a category or
 * searching stores the new filter first and then starts the list again from its first page,
 * because the list reads the filters at the moment it asks. Nothing is loaded on creation.
 */
import { computed, ref, shallowRef } from 'vue'
import { askedTwice, oneAtATime } from '@/base/lateAnswers'
import { usePagination } from '@/base/lists/usePagination'
import { contentLibraryApi, type ContentCategory, type ContentMaterial } from '../contentLibrary'

/** What the content team publishes, by category and title. `includeChildren`: top categories come with theirs. */
export function useContentLibrary({ includeChildren = true }: { includeChildren?: boolean } = {}) {
  // Shallow: views notice a new array, not a change inside the old one, so the tree has to be
  // replaced as a whole.
  const categories = shallowRef<ContentCategory[]>([])
  /** "" for none */
  const activeCategoryId = ref('')
  const keyword = ref('')
  const categoryLoading = ref(false)
  const categoryError = ref<unknown>()
  // Not reactive, as it is needed only when a page of materials is asked for.
  let mainCategoryId = ''

  const getCategories = (parentId?: string) => askedTwice(() => contentLibraryApi.getCategories(parentId))

  async function readCategories(parentId: string): Promise<ContentCategory[]> {
    if (parentId) {
      // An earlier load may already know the parent's name and icon; otherwise both stay empty.
      // The tree then has this one parent at its top.
      const known = categories.value.find(({ id }) => id === parentId)
      const children = await getCategories(parentId)
      return [{ name: '', icon: '', ...known, id: parentId, children }]
    }
    const top = await getCategories()
    if (!includeChildren) return top
    // `Promise.all` keeps the order, so `children[i]` belongs to `top[i]`. One failed request
    // fails the whole tree.
    const children = await Promise.all(top.map(({ id }) => getCategories(id)))
    return top.map((category, i) => ({ ...category, children: children[i] }))
  }

  /** Never fails: see `categoryError`. */
  const fetchCategories = oneAtATime(async (parentId: string = ''): Promise<void> => {
    // Set before the request, so materials are filtered by the new parent even if its categories
    // fail to load.
    mainCategoryId = parentId
    categoryLoading.value = true
    categoryError.value = undefined
    try {
      categories.value = await readCategories(parentId)
    } catch (failure) {
      // The categories read before stay in place.
      categoryError.value = failure
    }
    categoryLoading.value = false
  })

  const materials = usePagination<ContentMaterial>(
    ({ page, size }) =>
      contentLibraryApi.getPublicPage({
        page,
        size,
        keyword: keyword.value.trim(),
        ...(activeCategoryId.value ? { categoryId: activeCategoryId.value } : { mainCategoryId }),
      }),
    { immediate: false, getItemKey: ({ id }) => id },
  )

  /** One level of the tree: a chosen category among its sisters, before that all that lie below the top. */
  const subCategories = computed(() => {
    // With tops A (a1, a2) and B (b1), choosing a1 or A gives a1 and a2; with nothing chosen all
    // three are listed.
    const id = activeCategoryId.value
    const holder = categories.value.find((top) => [top, ...(top.children ?? [])].some((one) => one.id === id))
    return (holder ? [holder] : categories.value).flatMap(({ children = [] }) => children)
  })

  async function showAnew(): Promise<void> {
    materials.reset()
    await materials.refresh()
  }

  return {
    categories,
    activeCategoryId,
    keyword,
    categoryLoading,
    categoryError,
    subCategories,
    materials,
    fetchCategories,
    activeCategory: computed(() =>
      categories.value
        .flatMap((category) => [category, ...(category.children ?? [])])
        .find(({ id }) => id === activeCategoryId.value),
    ),
    selectCategory(id = ''): Promise<void> {
      activeCategoryId.value = id
      return showAnew()
    },
    search(text: string): Promise<void> {
      keyword.value = text
      return showAnew()
    },
  }
}
