/*
 * Keeps buyers, their logins and the codes sent to their phones, and serves login, profile and
 * account closing. A login checks the code, finds or adds the buyer by phone, then stores a token
 * whose removal is scheduled on the clock. Later requests are matched to a buyer through that
 * token. Every removal passes through one function that also announces it to other families.
 * Closing an account asks those families for objections by event before the buyer is deleted.
 */
import { randomBytes } from 'node:crypto'
import { encodeQR } from 'qr'
import {
  clock,
  DAY,
  db,
  defineFamily,
  emit,
  MINUTE,
  name,
  newId,
  newestFirst,
  page,
  picture,
  Refusal,
  SECOND,
  time,
  tones,
  type Buyer,
} from '../kit'
import { pngOfMatrix } from '../media/png'
import { usableCount } from './coupon'

/**
 * The expiry is in clock milliseconds, while the token's own exp field holds seconds.
 */
interface Login {
  buyerId: string
  expires: number
}
interface LoginState {
  buyers: Map<string, Buyer>
  tokens: Map<string, Login>
  /** when each phone number was last sent a code */
  codes: Map<string, number>
  /**
   * Chooses how an expired login is reported: as HTTP 401, or as HTTP 200 with the code in the
   * body.
   */
  expiryForm: 'status' | 'code'
}
declare module '../kit' {
  interface Db {
    login: LoginState
  }
}

const CODE = '123456'
/**
 * Longer than the cooldown, so a second code can be requested while the first still works. Sending
 * again overwrites the sent time and restarts the five minutes.
 */
const CODE_LIVES = 5 * MINUTE
const COOLDOWN = MINUTE
const LOGIN_LIVES = 7 * DAY
/**
 * Indexed by certStatus, so the order matters: status 2 reads 已认证.
 */
const certStatusNames = ['未认证', '审核中', '已认证', '未通过']

export const buyer = (id: string): Buyer | undefined => db.login.buyers.get(id)

const byPhone = (phone: string) => [...db.login.buyers.values()].find((one) => one.phone === phone)

/**
 * Uses || so that an empty authorization header also falls through to the token header. The Bearer
 * prefix is removed in any letter case.
 */
export const tokenOf = (headers: Headers): string =>
  headers.get('authorization')?.replace(/^Bearer\s+/i, '') || headers.get('token') || ''

/**
 * Does not compare the expiry itself; it relies on the revocation scheduled at login to remove the
 * entry. A token whose buyer has been deleted also gives undefined.
 */
export function buyerOfToken(token: string): Buyer | undefined {
  const login = db.login.tokens.get(token)
  return login && buyer(login.buyerId)
}

/** 401, or the same with HTTP 200 where a test asked for it; the chat page knows only the status. */
export function loginExpired(path: string): Response {
  const inBody = db.login.expiryForm === 'code' && !path.startsWith('apis/im/')
  return Response.json({ code: '1002', message: '登录已失效，请重新登录' }, { status: inBody ? 200 : 401 })
}

/**
 * An unknown token is ignored without an event, so the scheduled expiry does nothing after an
 * earlier logout. The entry is deleted before the event goes out, so listeners no longer find the
 * login.
 */
function revoke(token: string) {
  const login = db.login.tokens.get(token)
  if (!login) return
  db.login.tokens.delete(token)
  emit('login.revoked', { buyerId: login.buyerId, token })
}
/**
 * Walks a snapshot of the map because revoke deletes from it on the way. Without a buyer, every
 * login is ended.
 */
function revokeAll(of?: Buyer) {
  for (const [token, login] of [...db.login.tokens]) if (!of || login.buyerId === of.id) revoke(token)
}

/**
 * The token has the three-part shape of a JWT, but its last part is 32 random bytes, which keeps
 * two logins of one buyer in the same second distinct. It is recognised by looking up the whole
 * string, not by decoding it.
 */
function logIn({ id }: Buyer): string {
  const part = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
  const expires = clock.now() + LOGIN_LIVES
  const token = [
    part({ alg: 'HS256', typ: 'JWT' }),
    part({ sub: id, exp: Math.floor(expires / SECOND) }),
    randomBytes(32).toString('base64url'),
  ].join('.')
  db.login.tokens.set(token, { buyerId: id, expires })
  clock.at(expires, () => revoke(token))
  return token
}

/**
 * Does not check whether the phone is taken, so callers handling arbitrary numbers look it up
 * first. Values in more are spread last and override any default, including createdTime. Without a
 * nickname, 13800138001 would get one ending in 8001.
 */
function addBuyer(phone: string, more: Partial<Buyer> = {}): Buyer {
  const id = newId()
  const number = db.login.buyers.size
  const added: Buyer = {
    id,
    phone,
    nickname: `烘焙主理人${phone.slice(-4)}`,
    avatar: picture({ shape: 'avatar', icons: ['cook'], tone: tones[number % tones.length] ?? 'wheat' }),
    userType: 2,
    certStatus: 0,
    gender: 0,
    birthday: '',
    isNewUser: true,
    isPromoter: false,
    promoterId: '',
    createdTime: time(),
    ...more,
  }
  db.login.buyers.set(id, added)
  return added
}

function sendCode(phone: string) {
  const last = db.login.codes.get(phone)
  // A code sent at 0:00 blocks another at 0:59 but not at 1:00. Refusing before the time is stored
  // keeps repeated attempts from extending the wait.
  if (last !== undefined && clock.now() < last + COOLDOWN) throw new Refusal('验证码发送过于频繁，请稍后再试')
  db.login.codes.set(phone, clock.now())
}
/** Every code is 123456; one that was sent runs out as usual. */
function checkCode(phone: string, code: string) {
  // With no code on record the sent time counts as now, so only the value is checked. A recorded
  // code is refused from exactly five minutes on.
  const sent = db.login.codes.get(phone) ?? clock.now()
  if (code !== CODE || clock.now() >= sent + CODE_LIVES) throw new Refusal('验证码错误或已过期')
  // Forgetting the sent time also ends the cooldown for this number.
  db.login.codes.delete(phone)
}

/**
 * Listeners add to the two arrays of the shared state object. It is returned straight after the
 * emit, so they must fill it synchronously.
 */
function closing(of: Buyer) {
  const state = { buyerId: of.id, blockers: [] as string[], aftersaleDeadlines: [] as number[] }
  emit('account.closing', state)
  return state
}

export default defineFamily({
  name: 'login',
  routes: {
    '○ POST apis/user/sms/code'(c) {
      const phone = c.text('mobile')
      if (!/^1\d{10}$/.test(phone)) throw new Refusal('请输入正确的手机号')
      sendCode(phone)
      return { expireSeconds: CODE_LIVES / SECOND, cooldownSeconds: COOLDOWN / SECOND }
    },
    '○ POST apis/buyer/auth/login'(c) {
      const phone = c.text('phone')
      checkCode(phone, c.text('verifyCode'))
      // An id that matches no buyer is not stored as promoter. The result matters only for a new
      // phone number; an existing buyer keeps the promoter already recorded.
      const promoterId = buyer(c.text('promoterUserId'))?.id ?? ''
      const who = byPhone(phone) ?? addBuyer(phone, { promoterId })
      return {
        token: logIn(who),
        expiresIn: LOGIN_LIVES / SECOND,
        userId: who.id,
        username: `buyer_${who.phone}`,
        displayName: who.nickname,
        mobile: who.phone,
        userType: who.userType,
        clientType: c.text('clientType'),
      }
    },
    'POST apis/buyer/auth/logout': (c) => revoke(tokenOf(c.request.headers)),
    'GET apis/user/buyer/profile/home': ({ buyer }) => ({
      nickname: buyer.nickname,
      avatar: buyer.avatar,
      certStatus: buyer.certStatus,
      couponCount: usableCount(buyer.id),
      isPromoter: Number(buyer.isPromoter),
    }),
    'GET apis/user/buyer/profile/context': ({ buyer }) => ({
      buyerId: buyer.id,
      nickname: buyer.nickname,
      avatar: buyer.avatar,
      userType: buyer.userType,
      certStatus: buyer.certStatus,
      phone: buyer.phone,
      gender: buyer.gender,
      birthday: buyer.birthday,
      isNewUser: buyer.isNewUser,
      status: 1,
    }),
    'POST apis/user/buyer/profile/update'(c) {
      const { buyer } = c
      if (c.has('nickname')) buyer.nickname = c.text('nickname')
      if (c.has('avatar')) buyer.avatar = c.text('avatar')
      if (c.has('gender')) buyer.gender = c.number('gender')
      // Presence of the key alone decides here, unlike the fields above, which go through has.
      if ('birthday' in c.body) buyer.birthday = c.text('birthday')
      // Any update call ends the new-user state, even one that changes no field.
      buyer.isNewUser = false
    },
    'POST apis/user/buyer/profile/switchBuyerType'(c) {
      const type = c.number('targetUserType')
      if (type !== 1 && type !== 2) throw new Refusal('买家类型不正确')
      c.buyer.userType = type
    },
    'GET apis/user/buyer/profile/getInvitationQrCode': ({ buyer }) => ({
      qrCodeBase64: pngOfMatrix(encodeQR(`p=${buyer.id}`, 'raw', { border: 4 })).toString('base64'),
    }),
    'GET apis/user/buyer/profile/listInvitedUsers': (c, db) =>
      page(
        c,
        [...db.login.buyers.values()]
          .filter(({ promoterId }) => promoterId === c.buyer.id)
          .sort(newestFirst)
          .map(({ nickname, avatar, phone, certStatus, createdTime }) => ({
            nickname,
            avatar,
            phone: phone.replace(/^(\d{3})\d{4}/, '$1****'),
            certStatus,
            certStatusName: certStatusNames[certStatus],
            createdTime,
          })),
      ),
    'GET apis/user/buyer/cancellation/check'({ buyer }) {
      // The deadline is computed only from a non-empty list, because Math.max without arguments
      // gives -Infinity.
      const { blockers, aftersaleDeadlines } = closing(buyer)
      return {
        cancellable: Number(!blockers.length),
        blockers,
        latestAftersaleDeadline: aftersaleDeadlines.length ? time(Math.max(...aftersaleDeadlines)) : '',
      }
    },
    'POST apis/user/buyer/cancellation/sendCode': ({ buyer }) => sendCode(buyer.phone),
    'POST apis/user/buyer/cancellation/confirm'(c, db) {
      // Blockers are checked first so that a refusal does not use up the code. Logins are revoked
      // before the buyer is deleted, so listeners to the revocation can still look the buyer up.
      if (closing(c.buyer).blockers.length) throw new Refusal('当前账号暂不满足注销条件')
      checkCode(c.buyer.phone, c.text('smsCode'))
      revokeAll(c.buyer)
      db.login.buyers.delete(c.buyer.id)
    },
  },
  on: {
    'certification.changed'({ buyerId, certStatus }, db) {
      const changed = db.login.buyers.get(buyerId)
      if (changed) changed.certStatus = certStatus
    },
  },
  controls: {
    'buyer.create'(_, db) {
      // Draws eight padded digits, so 42 becomes 13900000042, and repeats until no buyer has the
      // number.
      let phone: string
      do phone = `139${String(Math.floor(Math.random() * 1e8)).padStart(8, '0')}`
      while (byPhone(phone))
      const created = addBuyer(phone)
      db.login.codes.delete(phone)
      return { buyerId: created.id, phone, token: logIn(created), expiresIn: LOGIN_LIVES / SECOND }
    },
    'login.expire': () => revokeAll(),
    'login.revoke { phone }'(args) {
      const who = byPhone(args.text('phone'))
      if (!who) throw new Refusal(`no buyer has the number ${args.text('phone')}`)
      revokeAll(who)
    },
    'login.form { as }'(args, db) {
      // Any value other than code switches back to the status form.
      db.login.expiryForm = args.text('as') === 'code' ? 'code' : 'status'
    },
  },
  seed(db) {
    // Must come first, since addBuyer reads and fills these maps.
    db.login = { buyers: new Map(), tokens: new Map(), codes: new Map(), expiryForm: 'status' }
    const known = { isNewUser: false }
    const face = (icon: string, tone: 'peach' | 'mint' | 'sky' | 'lilac') =>
      picture({ shape: 'avatar', icons: [icon], tone })
    // Created before the invited buyers because they store this id as their promoter.
    const demo = addBuyer('13800138000', {
      ...known,
      nickname: '张小禾',
      avatar: face('woman-cook', 'peach'),
      userType: 1,
      certStatus: 2,
      gender: 2,
      birthday: '1992-05-18',
      isPromoter: true,
      createdTime: time(clock.now() - 420 * DAY),
    })
    name('demo', demo.id)
    name('fresh', addBuyer('13800138001', { nickname: '新手烘焙师', avatar: face('baguette-bread', 'sky') }).id)
    const peer = { ...known, nickname: '李麦', avatar: face('man-cook', 'mint'), userType: 1, certStatus: 3 as const }
    name('peer', addBuyer('13800138002', peer).id)
    const pending = { ...known, nickname: '周可颂', avatar: face('croissant', 'lilac'), certStatus: 1 as const }
    name('pending', addBuyer('13800138003', pending).id)
    // Phone endings start at 3208 and rise by 617, so the twelfth is 9995. A thirteenth entry
    // would reach 10612 and make the number one digit too long. Creation times step back too: the
    // second buyer joined 13 days and 47 minutes ago.
    invited.forEach(([nickname, icon], i) =>
      addBuyer(`1370571${String(3208 + i * 617).padStart(4, '0')}`, {
        ...known,
        nickname,
        avatar: picture({ shape: 'avatar', icons: [icon], tone: tones[i % tones.length] ?? 'wheat' }),
        certStatus: ([2, 0, 2, 1, 2, 3] as const)[i % 6] ?? 0,
        promoterId: demo.id,
        createdTime: time(clock.now() - (i * 11 + 2) * DAY - i * 47 * MINUTE),
      }),
    )
  },
})

/**
 * Declared below its use, which works because seed reads it only when called; seed must not run
 * before this module has finished loading.
 */
const invited = [
  ['麦芒面包房', 'bread'],
  ['林间甜品', 'shortcake'],
  ['阿宁的贝果店', 'bagel'],
  ['慢慢烘焙', 'cookie'],
  ['南巷可颂', 'croissant'],
  ['糖罐子', 'candy'],
  ['小满蛋糕', 'birthday-cake'],
  ['云朵吐司', 'cloud'],
  ['陈记糕点', 'moon-cake'],
  ['拾光咖啡', 'hot-beverage'],
  ['甜甜圈研究所', 'doughnut'],
  ['麦子与海', 'sheaf-of-rice'],
] as const
