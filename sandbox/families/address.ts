/*
 * Keeps each buyer's delivery addresses and answers the routes that list, add, change and remove
 * them. Routes start from the logged-in buyer's own list, so an id from another buyer counts as
 * not found. Input passes through one check before it reaches a record, and a refusal is thrown as
 * `Refusal`.
 */
import { db, defineFamily, name, named, newId, Refusal, type Fields } from '../kit'

export interface Address {
  addressId: string
  receiverName: string
  receiverPhone: string
  province: string
  city: string
  district: string
  detailAddress: string
  houseNumber: string
  label: string
  isDefault: 0 | 1
  lng: number
  lat: number
}
declare module '../kit' {
  interface Db {
    /** by buyer, newest first */
    address: Map<string, Address[]>
  }
}

/**
 * Stores the empty list that it makes for a new buyer; otherwise an address added to it would be
 * lost.
 */
const of = (buyerId: string): Address[] => {
  const list = db.address.get(buyerId) ?? []
  db.address.set(buyerId, list)
  return list
}
/**
 * Answers `undefined` for an unknown id, which suits `getDetail`; `own` turns the same case into a
 * refusal for routes that change something.
 */
export const address = (buyerId: string, addressId: string): Address | undefined =>
  of(buyerId).find((one) => one.addressId === addressId)

function own(buyerId: string, c: Fields): Address {
  const found = address(buyerId, c.text('addressId'))
  if (!found) throw new Refusal('地址不存在')
  return found
}

/**
 * Reads what a buyer may set. `addressId` and `isDefault` are left out on purpose of the routes:
 * an update copies these values over the record, which so keeps its id and its default flag.
 */
function fields(c: Fields) {
  const values = {
    receiverName: c.text('receiverName').trim(),
    receiverPhone: c.text('receiverPhone').trim(),
    province: c.text('province'),
    city: c.text('city'),
    district: c.text('district'),
    detailAddress: c.text('detailAddress').trim(),
    houseNumber: c.text('houseNumber'),
    label: c.text('label'),
    lng: c.number('lng'),
    lat: c.number('lat'),
  }
  // Name and detail are trimmed before this, so spaces alone count as empty.
  if (!values.receiverName || !values.province || !values.detailAddress) throw new Refusal('请完善收货地址')
  // Eleven digits beginning with 1: 13800138000 passes, while a number with spaces inside or a
  // country code doesn't.
  if (!/^1\d{10}$/.test(values.receiverPhone)) throw new Refusal('请输入正确的手机号')
  return values
}

/**
 * Compares by identity, so `chosen` has to be the record from the buyer's list, not a copy; with a
 * copy, no address would remain the default.
 */
function setDefault(buyerId: string, chosen: Address) {
  for (const one of of(buyerId)) one.isDefault = one === chosen ? 1 : 0
}

export default defineFamily({
  name: 'address',
  after: ['login'],
  routes: {
    'GET apis/user/buyer/address/list': ({ buyer }) => of(buyer.id),
    'GET apis/user/buyer/address/default': ({ buyer }) => of(buyer.id).find((one) => one.isDefault),
    'GET apis/user/buyer/address/getDetail': (c) => address(c.buyer.id, c.text('addressId')),
    'POST apis/user/buyer/address/add'(c) {
      const list = of(c.buyer.id)
      // Only an address added to an empty list becomes the default. `fields` may throw here,
      // before the list has changed.
      const added: Address = { addressId: newId(), ...fields(c), isDefault: list.length ? 0 : 1 }
      list.unshift(added)
      return added
    },
    'POST apis/user/buyer/address/update': (c) => Object.assign(own(c.buyer.id, c), fields(c)),
    'POST apis/user/buyer/address/delete'(c, db) {
      // Looked up first, so an unknown id is refused instead of passing as a deletion that did
      // nothing.
      const gone = own(c.buyer.id, c)
      db.address.set(
        c.buyer.id,
        of(c.buyer.id).filter((one) => one !== gone),
      )
    },
    'POST apis/user/buyer/address/setDefault': (c) => setDefault(c.buyer.id, own(c.buyer.id, c)),
  },
  // Replaces the whole map, so addresses added since the last seeding go. The rows are newest
  // first, like lists that grow through `add`, and exactly one is the default. `named('demo')`
  // needs the buyer's name to be registered already, hence `after: ['login']`.
  seed(db) {
    const home = { receiverName: '张小禾', receiverPhone: '13800138000' }
    db.address = new Map([
      [
        named('demo'),
        [
          {
            ...home,
            addressId: name('address.home', newId()),
            province: '浙江省',
            city: '杭州市',
            district: '西湖区',
            isDefault: 1 as const,
            detailAddress: '文三路478号华星时代广场',
            houseNumber: '1层 小禾烘焙',
            label: '店铺',
            lng: 120.12779,
            lat: 30.27651,
          },
          {
            receiverName: '林可',
            receiverPhone: '13900139006',
            addressId: name('address.shanghai', newId()),
            province: '上海市',
            city: '上海市',
            district: '静安区',
            isDefault: 0 as const,
            detailAddress: '愚园路546号',
            houseNumber: '2号楼101',
            label: '分店',
            lng: 121.43712,
            lat: 31.22294,
          },
          {
            receiverName: '阿依努尔',
            receiverPhone: '13700137021',
            addressId: name('address.urumqi', newId()),
            province: '新疆维吾尔自治区',
            city: '乌鲁木齐市',
            district: '天山区',
            detailAddress: '解放南路国际大巴扎',
            houseNumber: '南门3号铺',
            label: '合作店',
            isDefault: 0 as const,
            lng: 87.62174,
            lat: 43.7786,
          },
        ],
      ],
    ])
  },
})
