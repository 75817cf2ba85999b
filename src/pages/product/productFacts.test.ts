/*
 * Runs the functions that put a product into words through one table: the function, the raw fields
 * and the expected result. The fields pass through `readProductDetail` first, so a row names only
 * what matters to it.
 */
import { expect, test } from 'vitest'
import { readProductDetail, type ProductDetail } from '@/shared/product/products'
import * as facts from './productFacts'

// Type 2 shows the date although 12 days are given, and type 7 has no unit, so its length is not
// shown. Review counts that are null count as unknown, not as zero, and leave the reviews visible.
test.each<[(product: ProductDetail) => unknown, object, unknown]>([
  [facts.shortOrigin, { originProvince: ' 浙江省 ', originCity: '嘉兴市' }, '浙江嘉兴'],
  [facts.shortOrigin, { originProvince: '上海市', originCity: '上海市' }, '上海'],
  [facts.shortOrigin, {}, '见包装'],
  [facts.fullOrigin, { originProvince: '浙江省', originDistrict: '南湖区', originDetail: '1号' }, '浙江省南湖区 1号'],
  [facts.storageText, { storageCondition: 3, storageDesc: '-18℃' }, '冷冻 -18℃'],
  [facts.storageText, { storageCondition: 9 }, '见包装'],
  [facts.shelfLifeText, { shelfLifeDays: 30 }, '30天'],
  [facts.shelfLifeText, { shelfLifeType: 3, shelfLifeDays: 12 }, '12个月'],
  [facts.shelfLifeText, { shelfLifeType: 2, shelfLifeDays: 12, shelfLifeDate: '2030-01-01' }, '至2030-01-01'],
  [facts.shelfLifeText, { shelfLifeType: 4, shelfLifeDays: 0 }, '暂无'],
  [facts.shelfLifeText, { shelfLifeType: 7, shelfLifeDays: 1 }, '暂无'],
  [facts.deliveryText, { orderHint: '当天发货', deliveryHint: '明日达' }, '当天发货，明日达'],
  [facts.quantityText, { minOrderQty: 5, minOrderIncr: 1 }, '5件起 · 1件递增'],
  [facts.quantityText, { minOrderQty: 1 }, ''],
  [facts.hasReviews, { reviewCount: 0 }, false],
  [facts.hasReviews, { reviewSummary: { total: 3 } }, true],
  [facts.hasReviews, { reviewCount: null, reviewSummary: null }, true],
])('%o of %o', (fact, fields, text) => expect(fact(readProductDetail(fields))).toBe(text))
