/*
 * Drives the profile form and the user centre together, since a name saved in one has to show in
 * the other. A replaced host answers requests from `answers`, the rename dialog from `typedName`,
 * and records what was asked, posted and shown. Each test starts with buyer 7 logged in and a
 * fixed clock. Most of the tests turn on order: an answer is held back, lost or changed between
 * two steps, and the pages must still show and send the right profile.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { USER_PAGE } from '@/base/pagePath'
import { hostError } from '@/host/error'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { useUserPage } from './useUserPage'
import { useUserProfileEdit } from './useUserProfileEdit'

/**
 * The birthday is a day that does not exist. It shows that a save passes on untouched fields as
 * they are, and that the date picker copes with it.
 */
const profile = { buyerId: '7', nickname: '张小禾', avatar: 'a.png', gender: 2, birthday: '1990-02-30', phone: '' }

let answers: Record<string, () => unknown>
/**
 * Names of all calls, reads included, whereas `saved` holds just the bodies of POSTs.
 */
let sent: string[]
let saved: unknown[]
let texts: string[]
let typedName: string
let shownBirthday: string | undefined
let backs: number
let undo = () => {}

beforeEach(() => {
  // Months count from 0, so the clock starts on 1 March 2026.
  vi.useFakeTimers({ now: new Date(2026, 2, 1) })
  answers = { context: () => profile, home: () => ({ nickname: '张小禾', certStatus: 9 }), update: () => null }
  sent = []
  saved = []
  texts = []
  backs = 0
  undo = replaceHost({
    storage: memoryStorage(),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    system: { systemInfo: () => ({ osName: 'android' }) as never },
    http: {
      async request({ url, method, data }) {
        const name = url.replace(/.*\//, '')
        sent.push(name)
        if (method === 'POST') saved.push(data)
        const answer = await answers[name]?.()
        // An Error becomes a refusal with code 500; a rejected answer throws one line earlier and
        // counts as a lost request.
        const refusal = answer instanceof Error && { code: '500', message: answer.message }
        return { statusCode: 200, data: refusal || { code: '0', data: answer }, header: {} }
      },
    },
    ui: {
      toast: ({ title }) => void texts.push(title),
      modal: async ({ title, content }) => {
        // The rename dialog is a question to the buyer and not a message, so it stays out of
        // `texts`.
        if (title !== '修改昵称') texts.push(`${title}: ${content}`)
        return { confirm: true, cancel: false, content: typedName }
      },
      pickDate: async ({ value }) => void (shownBirthday = value),
    },
    pages: { back: async () => void backs++, pages: () => [] },
  })
  setActivePinia(createPinia())
  logIn('7')
})
afterEach(() => {
  clearSession('logout') // what the pages keep in memory outlives them
  undo()
  vi.useRealTimers()
})

const logIn = (userId: string) =>
  useUserStore().setSession({ token: userId, expiresAt: null, userInfo: { userId, userType: 2, username: '' } })
const settle = () => vi.advanceTimersByTimeAsync(10)

/** Answers when it is told to. */
function held() {
  // Questions queue in the order they were asked, and `give` answers the oldest. With nobody
  // waiting it does nothing, so an answer given too early is lost.
  const waiting: ((answer: unknown) => void)[] = []
  const ask = () => new Promise((resolve) => waiting.push(resolve))
  return { ask, give: (answer: unknown) => waiting.shift()?.(answer) }
}

/** The server's own answer, and every one after it. */
function loseAll() {
  // Used as the answer to an update, it also cuts off the read that follows, so the page cannot
  // find out whether the save arrived.
  answers.context = () => Promise.reject({ errMsg: 'request:fail' })
  return answers.context()
}

async function rename({ handleNicknameClick }: ReturnType<typeof useUserProfileEdit>, name: string) {
  // Set before the click, because the dialog returns it straight away.
  typedName = name
  await handleNicknameClick()
}

test('until the profile is known a save only loads it, and what was typed meanwhile stays', async () => {
  answers.context = () => new Error('系统繁忙')
  const { result } = inPage(useUserProfileEdit)
  await settle()
  expect([result.unsetText.value, result.genderText.value]).toEqual(['', '']) // the page claims nothing
  await rename(result, '小禾')
  // No profile has been read yet, so this save can only try to load it. Sending now would
  // overwrite gender and birthday with blanks.
  await result.handleSave()
  expect([saved, texts.slice(-1)]).toEqual([[], ['系统繁忙']])

  answers.context = () => profile
  // This save reads the profile and stops there, so the buyer sees what he is about to send; the
  // one after it sends.
  await result.handleSave()
  expect([saved, result.form.value.gender]).toEqual([[], 2])
  await result.handleSave()
  // Only the nickname is the buyer's own. The rest comes from the profile that was read,
  // impossible date included.
  expect(saved).toEqual([{ nickname: '小禾', avatar: 'a.png', gender: 2, birthday: '1990-02-30' }])
})

test('a saved profile closes its page once, and is not sent by a second tap', async () => {
  const { result } = inPage(useUserProfileEdit)
  await settle()
  // Nothing has been changed yet, so this gives the notice 暂无修改 and sends nothing.
  await result.handleSave()
  await rename(result, '小禾')
  // The second tap falls into the running save, and the third, below, into the time between
  // success and the page closing. Neither may send again.
  await Promise.all([result.handleSave(), result.handleSave()])
  await result.handleSave()
  await vi.runAllTimersAsync()
  expect([saved.length, texts, backs]).toEqual([1, ['暂无修改', '保存成功'], 1])
})

test('a profile that is saved after the buyer has gone back shows at once', async () => {
  const page = inPage(useUserPage)
  await settle()
  const { result, close } = inPage(useUserProfileEdit)
  await settle()
  await rename(result, '小禾')
  const { ask, give } = held()
  answers.update = ask
  void result.handleSave()
  await settle()
  // The form closes while its update is still unanswered, so the user centre has to learn of the
  // save without it.
  close()
  // Changed before the update is answered, so that a refresh set off by that answer already reads
  // the new name.
  answers.home = () => ({ nickname: '小禾' })
  give(null)
  await settle()
  // No "show" was emitted: the name has to change on a page that the buyer is already looking at.
  expect(page.result.name.value).toBe('小禾')
})

test('a profile is not saved without the picture that a phone is still preparing', async () => {
  let cancel = (_: Error) => {}
  const chooseImages = () => new Promise<never>((_, reject) => (cancel = reject))
  // `replaceHost` returns its own undo, which takes the picture chooser away again when this test
  // ends.
  onTestFinished(replaceHost({ media: { chooseImages, isChoiceAnswered: () => true } }))
  const { result } = inPage(useUserProfileEdit)
  await settle()
  await rename(result, '小禾')
  const choosing = result.handleAvatarClick()
  // The new name alone could be saved, but the picture would be left behind, so the save is
  // refused until the choice has ended.
  await result.handleSave()
  expect([saved, texts]).toEqual([[], ['头像上传中，请稍候']])
  // A cancelled choice must free the form again, or the next save would be refused too.
  cancel(hostError('chooseImage:fail cancel'))
  await choosing
  await result.handleSave()
  expect(saved.length).toBe(1)
})

test('a refused profile can be mended and saved again', async () => {
  answers.update = () => new Error('昵称含有敏感词')
  const { result } = inPage(useUserProfileEdit)
  await settle()
  // A blank name is stopped in the form and does not reach the server, hence the different
  // message.
  await rename(result, ' ')
  await result.handleSave()
  await rename(result, '小禾')
  await result.handleSave()
  // The refused name is still in the form, so the buyer can mend it and need not start over.
  expect([texts, result.form.value.nickname]).toEqual([['请输入昵称', '昵称含有敏感词'], '小禾'])

  answers.update = () => null
  await result.handleSave()
  expect(texts.slice(-1)).toEqual(['保存成功'])
})

test('a profile that has arrived is saved and shown, whether or not an answer comes', async () => {
  const page = inPage(useUserPage)
  const lost = () => Promise.reject({ errMsg: 'request:fail' })
  // Opens a form, changes the name and hands back the save without calling it, so that the answers
  // can change between opening and saving.
  const save = async (name: string) => {
    const { result } = inPage(useUserProfileEdit)
    await settle()
    await rename(result, name)
    return result.handleSave
  }
  const answerLost = await save('小禾')
  answers.update = lost
  // The update gets no answer, but the read shows the wanted name, and that is enough to call it
  // saved.
  answers.context = () => ({ ...profile, nickname: '小禾' })
  await answerLost()
  answers.update = () => null
  // Swaps the profile's answer only when the update comes in: the read before it still succeeds,
  // and the one after it fails or hangs.
  const thenRead = (answer: () => unknown) => () => {
    answers.context = answer
    return null
  }
  const readingFailed = await save('小麦')
  answers.update = thenRead(lost)
  await readingFailed()
  // Undoes the lost read of the case before, without which the next form could not open.
  answers.context = () => profile
  const readingHangs = await save('小米')
  answers.update = thenRead(() => new Promise(() => {}))
  void readingHangs()
  // The read after the save does not answer at all, so the page has to stop waiting for it within
  // these 3000 ms.
  await vi.advanceTimersByTimeAsync(3000)
  expect(texts).toEqual(['保存成功', '保存成功', '保存成功'])
  expect(page.result.name.value).toBe('小米')
})

test('who is told to look whether his name was saved finds it', async () => {
  const page = inPage(useUserPage)
  const { result } = inPage(useUserProfileEdit)
  await settle()
  await rename(result, '小禾')
  answers.update = loseAll
  await result.handleSave()
  answers.context = () => profile
  answers.home = () => ({ nickname: '小禾' })
  // The save ended without a result, so coming back to the user centre must ask the server,
  // although its last answer is still fresh.
  page.emit('show')
  await settle()
  expect([texts, page.result.name.value]).toEqual([['没有收到结果，请检查网络后查看'], '小禾'])
})

test('a name that may have been saved can be taken back', async () => {
  const { result } = inPage(useUserProfileEdit)
  await settle()
  await rename(result, '小禾')
  answers.update = loseAll
  await result.handleSave()
  answers.update = () => null
  answers.context = () => ({ ...profile, nickname: '小禾' })
  // This is the name the form was opened with. Compared with that alone it would be no change, yet
  // the server now holds 小禾, so it has to be sent.
  await rename(result, '张小禾')
  await result.handleSave()
  expect([saved.slice(1), texts.slice(-1)]).toEqual([[expect.objectContaining({ nickname: '张小禾' })], ['保存成功']])
})

test('what another phone has saved since the form was opened stays, and nothing is saved over a profile nobody can read', async () => {
  const { result } = inPage(useUserProfileEdit)
  await settle()
  await rename(result, '禾禾')
  answers.context = () => new Error('系统繁忙')
  // The profile is read again before anything is sent, and an unreadable one stops the save.
  await result.handleSave()
  expect([saved, texts]).toEqual([[], ['系统繁忙']])

  answers.context = () => ({ ...profile, nickname: '小麦', birthday: '1991-01-01' })
  await result.handleSave()
  // The buyer's own nickname beats the 小麦 saved elsewhere, while the birthday he left alone
  // follows the server to 1991.
  expect(saved).toEqual([{ nickname: '禾禾', avatar: 'a.png', gender: 2, birthday: '1991-01-01' }])
})

test('a slow answer from before a change is asked for anew', async () => {
  const { ask, give } = held()
  answers.home = ask
  const { emit, result } = inPage(useUserPage)
  await settle()
  // The first answer is still on its way and is out of date from here on.
  invalidatePageRefresh(USER_PAGE)
  emit('show')
  await settle()
  give({ nickname: '张小禾' })
  // Given without a pause after the first, so the second question must be waiting already, or this
  // answer would go to nobody.
  give({ nickname: '小禾' })
  await settle()
  expect(result.name.value).toBe('小禾')
})

// February 1990 had 28 days, so the 30th moves back to the 28th. An empty birthday needs a start
// of its own.
test.each([
  ['1990-02-30', '1990-02-28'],
  ['', '2006-01-01'],
])('the birthday "%s" opens the picker at %s', async (birthday, shown) => {
  answers.context = () => ({ ...profile, birthday })
  const { result } = inPage(useUserProfileEdit)
  await settle()
  await result.handleBirthdayClick()
  expect(shownBirthday).toBe(shown)
})

test('the user centre asks again only when it was not answered, or after five minutes', async () => {
  const { ask, give } = held()
  answers.home = ask
  const { emit, result } = inPage(useUserPage)
  emit('show') // back on the page while its first load runs
  await settle()
  give(new Error('系统繁忙'))
  await settle()
  // One load makes two requests, so the "show" during the first load has added none. The counts
  // below go on to 4 and 6.
  expect([sent.length, result.name.value]).toEqual([2, '微信用户'])

  answers.home = () => ({ nickname: '张小禾', certStatus: 1, couponCount: 120, isPromoter: 1 })
  emit('show')
  await settle()
  // Comes right after an answered load and must send nothing; that is why the count stops at 4.
  emit('show')
  await settle()
  expect([sent.length, result.name.value, result.certification.value?.label]).toEqual([4, '张小禾', '审核中'])
  expect([result.couponCount.value, result.services.value.slice(-1)[0]?.label]).toEqual([120, '我的邀请'])
  // 300,000 ms are the five minutes after which an answer counts as old.
  await vi.advanceTimersByTimeAsync(300_000)
  emit('show')
  await settle()
  expect(sent.length).toBe(6)
})

test('the user centre asks again when another page has read what is new, and the login knows a certification', async () => {
  // Both calls return this same object, so one assignment to it changes what the two pages read.
  const now = { ...profile, certStatus: 1 }
  answers.home = answers.context = () => now
  const { emit } = inPage(useUserPage)
  async function readElsewhere() {
    inPage(useUserProfileEdit)
    await settle()
    emit('show')
    await settle()
    // Counts the requests for the user centre since the test began, not only those of this round.
    return sent.filter((name) => name === 'home').length
  }
  // The other page read what the user centre already knew, so the one request is that of its
  // opening.
  expect(await readElsewhere()).toBe(1)
  now.certStatus = 2
  // The form has read a new `certStatus`, so the user centre asks once more, and the login takes
  // over the 2.
  expect([await readElsewhere(), useUserStore().userInfo?.certStatus]).toEqual([2, 2])
})

test('a profile that answers an earlier login is shown to nobody else', async () => {
  const { ask, give } = held()
  answers.home = ask
  const { result } = inPage(useUserPage)
  await settle()
  clearSession('logout')
  expect(result.name.value).toBe('点击登录')
  logIn('8')
  // Answers the question of buyer 7 after buyer 8 has logged in; his page must keep the general
  // name.
  give({ nickname: '张小禾' })
  await settle()
  expect(result.name.value).toBe('微信用户')

  give({ nickname: '李麦' }) // nobody has left the page: it has asked by itself
  await settle()
  const { name } = inPage(useUserPage).result // as when the change of login opens the pages anew
  await settle()
  // This third question comes from the page just opened; the second was asked by the page that had
  // stayed open through the change of login.
  give({ nickname: '李麦' })
  await settle()
  expect([result.name.value, name.value]).toEqual(['李麦', '李麦'])
})
