/*
 * Seeds a library of categories and materials and answers the buyer's requests to browse it.
 * Seeding builds a two-level category tree, hangs each material on a sub-category and leaves the
 * list in newest-first order. The routes only read that state: one lists child categories, one
 * filters and pages materials, one assembles a detail page. The detail page is put together on
 * request from the stored material, its seed and the catalog's current products.
 */
import { clock, defineFamily, HOUR, name, named, newestFirst, newId, page, picture, Refusal, time, tones } from '../kit'
import { materialCategories, materials, type MaterialSeed } from '../seed/library'
import { spus, summary } from './catalog'
import { publicUrl } from './media'

interface Category {
  id: string
  categoryName: string
  categoryImageUrl: string
  parentId: string
}
interface Material {
  id: string
  materialTitle: string
  mainImageUrl: string
  mainCategoryId: string
  mainCategoryName: string
  categoryId: string
  categoryName: string
  status: number
  createdTime: string
  seed: MaterialSeed
}
declare module '../kit' {
  interface Db {
    library: { categories: Category[]; materials: Material[] }
  }
}

/**
 * The seed and mainCategoryId stay in the store but are left out of responses. Filtering by main
 * category must therefore happen before this mapping.
 */
const row = ({ seed: _, mainCategoryId: __, ...shown }: Material) => shown

/** The second one is gone from the storage, as happens. */
const attachments = [
  { name: '配方说明.pdf', file: 'file/recipe.pdf', size: 18_432 },
  { name: '成本核算表.xlsx', file: 'file/missing.xlsx', size: 24_576 },
  { name: '门店海报.png', file: 'file/invoice.png', size: 96_256 },
]

const L = 'apis/content/buyer'

export default defineFamily({
  name: 'library',
  after: ['catalog'],
  routes: {
    [`GET ${L}/material-category/listByParentId`]: (c, db) =>
      db.library.categories.filter(({ parentId }) => parentId === c.text('parentId')),
    // An empty title matches everything, since every string includes the empty one. The two
    // category filters apply only when sent, and all conditions must hold together. No sorting
    // happens here, so pages follow the order left by the seed.
    [`POST ${L}/materials/findByPage`]: (c, db) =>
      page(
        c,
        db.library.materials
          .filter(
            (one) =>
              one.materialTitle.includes(c.text('materialTitle')) &&
              (!c.has('categoryId') || one.categoryId === c.text('categoryId')) &&
              (!c.has('mainCategoryId') || one.mainCategoryId === c.text('mainCategoryId')),
          )
          .map(row),
      ),
    [`GET ${L}/materials/getById`](c, db) {
      const material = db.library.materials.find(({ id }) => id === c.text('id'))
      if (!material) throw new Refusal('内容不存在')
      const { icons, isFull } = material.seed
      const images = tones.slice(0, 2).map((tone) => ({ type: 1, url: picture({ shape: 'detail', icons, tone }) }))
      const goods = spus().filter(({ status }) => status === 4)
      // Display type sets how many products a section takes, two per step, and from is where it
      // starts. The full page thus uses goods 0–1, 4–7 and 8–13; a shorter catalog just gives
      // fewer, because slice stops at the end.
      const section = (productDisplayType: number, from: number, media: object[]) => ({
        id: `${material.id}${productDisplayType}`,
        contentImageUrls: media,
        productDisplayType,
        products: goods.slice(from, from + productDisplayType * 2 || 2).map(({ id }) => summary(id, c.buyer.id)),
      })
      const video = { type: 2, url: 'video/bread.webm' }
      return {
        ...row(material),
        backgroundColor: '#ffe9d6',
        contents: isFull
          ? [
              section(1, 0, [...images, video]),
              section(2, 4, [{ type: 2, url: 'video/cake.webm' }]),
              section(3, 8, images),
            ]
          : [section(1, 0, images)],
        attachmentUrl: attachments.slice(0, isFull ? 3 : 1).map(({ name, file, size }, i) => ({
          id: `${material.id}${i}`,
          name,
          size,
          url: publicUrl(file),
        })),
      }
    },
  },
  seed(db) {
    db.library = { categories: [], materials: [] }
    const add = (categoryName: string, icon: string, parentId = '') => {
      const tone = tones[db.library.categories.length % tones.length] ?? 'wheat'
      const category = {
        id: newId(),
        categoryName,
        parentId,
        categoryImageUrl: picture({ shape: 'cell', icons: [icon], tone }),
      }
      db.library.categories.push(category)
      return category
    }
    // Each main category is added before its children because they need its id. Only
    // sub-categories become places, so a main category without children receives no materials.
    const places = materialCategories.flatMap(([title, icon, children]) => {
      const main = add(title, icon)
      return children.map((child) => ({ main, sub: add(child, icon, main.id) }))
    })
    materials.forEach((seed, i) => {
      // Materials are dealt round the sub-categories: with 6 places, material 7 lands on place 1.
      // With no places the index is NaN, the lookup gives undefined and the material is skipped.
      const place = places[i % places.length]
      if (!place) return
      const id = newId()
      if (seed.isFull) name('material.full', id)
      db.library.materials.push({
        id,
        seed,
        materialTitle: seed.title,
        status: 1,
        createdTime: time(clock.now() - i * 5 * HOUR),
        mainImageUrl: picture({
          shape: 'poster',
          icons: seed.icons,
          tone: tones[i % tones.length] ?? 'wheat',
          text: seed.title,
        }),
        mainCategoryId: place.main.id,
        mainCategoryName: place.main.categoryName,
        categoryId: place.sub.id,
        categoryName: place.sub.categoryName,
      })
    })
    db.library.materials.sort(newestFirst)
    named('material.full')
  },
})
