/*
 * Answers one route with a fixed list of delivery companies, whose ids are made at seeding and
 * hold until the next one.
 */
import { defineFamily, newId } from '../kit'

declare module '../kit' {
  interface Db {
    logistics: { companies: { id: string; companyName: string }[] }
  }
}

export default defineFamily({
  name: 'logistics',
  routes: { 'GET apis/logistics/buyer/logistics-companies/list': (_, db) => db.logistics.companies },
  seed(db) {
    const names = ['顺丰速运', '京东物流', '中通快递', '圆通速递', '韵达快递', '申通快递', '邮政EMS', '德邦快递']
    db.logistics = { companies: names.map((companyName) => ({ id: newId(), companyName })) }
  },
})
