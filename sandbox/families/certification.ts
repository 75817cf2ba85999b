/*
 * Runs a buyer's certification in the sandbox: a submitted application is checked, stored in place
 * of the buyer's last one, and then decided by a control or by a timer. Two status scales run side
 * by side, the application's from 0 to 2 and the buyer's from 0 to 3, and buyerStatus leads from
 * one to the other. Applications live in db.certification, while the buyer's status is read from
 * the buyer, and its changes are announced through certification.changed.
 */
import {
  clock,
  DAY,
  db,
  defineFamily,
  emit,
  name,
  named,
  newId,
  picture,
  Refusal,
  SECOND,
  time,
  type Buyer,
  type Fields,
} from '../kit'
import { buyer } from './login'
import { temporaryUrl } from './media'

/**
 * The order matters: readPapers demands the first three, so storefrontImage has to stay last to
 * remain optional.
 */
const papers = [
  'businessLicenseImage',
  'legalPersonIdPortraitImage',
  'legalPersonIdEmblemImage',
  'storefrontImage',
] as const
type Papers = Record<(typeof papers)[number], string>

interface Application extends Papers {
  id: string
  shopName: string
  businessAddress: string
  businessTags: string[]
  /** 0 pending, 1 approved, 2 rejected */
  status: 0 | 1 | 2
  submittedTime: string
  rejectReason: string
}
declare module '../kit' {
  interface Db {
    /** by buyer: the last application of each */
    certification: { applications: Map<string, Application>; auto: number }
  }
}

const tags = [
  { val: 'BAKERY', label: '烘焙店' },
  { val: 'CAKE', label: '蛋糕店' },
  { val: 'CAFE', label: '咖啡饮品' },
  { val: 'STUDIO', label: '私房工作室' },
  { val: 'FACTORY', label: '中央工厂' },
]
const buyerTexts = ['未认证', '审核中', '已认证', '已驳回']
const statusTexts = ['待审核', '已通过', '已驳回']
/**
 * From an application's status to the buyer's certStatus, which indexes buyerTexts: a rejected
 * application, 2, makes the buyer 3, 已驳回.
 */
const buyerStatus = { 0: 1, 1: 2, 2: 3 } as const

function record({ ...application }: Application) {
  const shown = papers.map((paper) => {
    const name = `show${paper[0]?.toUpperCase()}${paper.slice(1)}`
    const address = application[paper] && temporaryUrl(application[paper])
    return [name, paper === 'storefrontImage' ? address.replace('https:', 'http:') : address] // an old record's form
  })
  // The raw keys stay beside the show… addresses, so a buyer can send the detail back to submit
  // and readPapers recognises the keys.
  return {
    ...application,
    ...Object.fromEntries(shown),
    businessTagNames: tags.filter(({ val }) => application.businessTags.includes(val)).map(({ label }) => label),
    statusDesc: statusTexts[application.status],
  }
}

function judge(buyerId: string, status: 1 | 2, rejectReason = ''): void {
  const application = db.certification.applications.get(buyerId)
  // A buyer without an application gives undefined here and is refused too, as is one whose
  // application is already decided.
  if (application?.status !== 0) throw new Refusal('没有待审核的认证申请')
  Object.assign(application, { status, rejectReason })
  emit('certification.changed', { buyerId, certStatus: buyerStatus[status] })
}

/** For controls: by the application's id or its buyer's. */
function buyerIdOf(args: Fields): string {
  const id = args.text('id')
  const found = [...db.certification.applications].find(([buyerId, one]) => buyerId === id || one.id === id)
  if (!found) throw new Refusal('no such application')
  return found[0]
}

function readPapers(c: Fields, { id }: Buyer): Papers {
  const keys = Object.fromEntries(papers.map((paper) => [paper, c.text(paper)])) as Papers
  const given = Object.values(keys).filter(Boolean)
  // Keys of the buyer's last application are accepted again whatever their folder. Other keys need
  // the buyer's id as their third segment, as in private/certification/42/1.jpg for buyer 42, and
  // an entry in the bucket.
  const known: string[] = papers.map((paper) => db.certification.applications.get(id)?.[paper] ?? '')
  const isOwn = (key: string) => known.includes(key) || (key.split('/')[2] === id && db.media.bucket.has(key))
  if (papers.slice(0, 3).some((paper) => !keys[paper]) || !given.every(isOwn)) throw new Refusal('请上传完整的认证资料')
  return keys
}

export default defineFamily({
  name: 'certification',
  after: ['login', 'media'],
  routes: {
    'GET apis/user/buyer/certification/getStatus': ({ buyer }) => ({
      status: buyer.certStatus,
      statusDesc: buyerTexts[buyer.certStatus],
    }),
    'GET apis/user/buyer/certification/getDetail'({ buyer }, db) {
      const application = db.certification.applications.get(buyer.id)
      return application && record(application)
    },
    'POST apis/user/buyer/certification/submit'(c, db) {
      const { id: buyerId, certStatus } = c.buyer
      // 0 and 3 may apply, so a rejected buyer can try again while a pending or approved one
      // can't.
      if (certStatus === 1 || certStatus === 2) throw new Refusal('认证申请已提交，请勿重复提交')
      const businessTags = c.texts('businessTags')
      if (!c.text('shopName') || !c.text('businessAddress') || !tags.some(({ val }) => val === businessTags[0])) {
        throw new Refusal('请填写完整的门店信息')
      }
      // Built before the map is written, because readPapers still has to look up the keys of the
      // previous application.
      const application: Application = {
        id: newId(),
        shopName: c.text('shopName'),
        businessAddress: c.text('businessAddress'),
        businessTags,
        ...readPapers(c, c.buyer),
        status: 0,
        submittedTime: time(),
        rejectReason: '',
      }
      db.certification.applications.set(buyerId, application)
      emit('certification.changed', { buyerId, certStatus: 1 })
      const { auto } = db.certification
      if (auto) {
        clock.at(clock.now() + auto * SECOND, () => {
          // By now a control may have decided this application, or a newer one may have replaced
          // it; without both checks judge would throw or approve the wrong one.
          if (db.certification.applications.get(buyerId) === application && !application.status) judge(buyerId, 1)
        })
      }
      return { id: application.id, statusDesc: statusTexts[0], submittedTime: application.submittedTime }
    },
    'GET apis/user/buyer/tags/business-tags': () => tags,
  },
  on: {
    'merchant.auto': ({ seconds }, db) => void (db.certification.auto = seconds),
  },
  controls: {
    'certification.step { id, step, text? }'(args) {
      const isPassed = args.text('step') === 'pass'
      judge(buyerIdOf(args), isPassed ? 1 : 2, isPassed ? '' : args.text('text', '营业执照不清晰，请重新上传'))
    },
  },
  // Writes applications straight into the map, so no certification.changed goes out. submittedTime
  // looks up the buyer's createdTime, which is why login stands in `after`; without a buyer it is
  // a day ago.
  seed(db) {
    db.certification = { applications: new Map(), auto: 0 }
    const paper = (text: string, icon: string) => picture({ shape: 'wide', icons: [icon], tone: 'sky', text })
    const add = (label: string, shopName: string, status: Application['status'], rejectReason = '') => {
      const buyerId = named(label)
      const id = name(`certification.${label}`, newId())
      db.certification.applications.set(buyerId, {
        id,
        shopName,
        businessAddress: '浙江省杭州市西湖区文三路477号',
        businessTags: ['BAKERY'],
        status,
        businessLicenseImage: paper('营业执照|样张', 'scroll'),
        legalPersonIdPortraitImage: paper('身份证|人像面样张', 'identification-card'),
        legalPersonIdEmblemImage: paper('身份证|国徽面样张', 'identification-card'),
        storefrontImage: picture({ shape: 'wide', icons: ['convenience-store'], tone: 'honey', text: shopName }),
        submittedTime: buyer(buyerId)?.createdTime ?? time(clock.now() - DAY),
        rejectReason,
      })
    }
    add('demo', '小禾面包房', 1)
    add('peer', '麦子烘焙', 2, '身份证国徽面有遮挡，请重新上传')
    add('pending', '可颂与咖啡', 0)
  },
})
