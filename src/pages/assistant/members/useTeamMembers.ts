/*
 * Keeps the member list of a team's book, lets a manager change one member's rights in a sheet,
 * and removes members. Opening the sheet fills `selected` and the ids shown as chosen; each tap
 * changes those ids and is also noted in `choices`. Saving replays the taps upon rights fetched
 * afresh, so the ids on show are not what is sent. While `saving` is set the sheet can't be opened
 * for another, closed by hand or tapped, whereas removals are locked by user. Both writes go
 * through sendChange together with a check of what the server now holds.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { RefusedError } from '@/base/request/request'
import { sendChange } from '@/base/request/sendChange'
import { showReason } from '@/base/request/showError'
import { log } from '@/host/log'
import { DANGER, modal, toast } from '@/host/ui'
import {
  fetchLedgerMemberPermissions,
  fetchLedgerMembers,
  removeLedgerMember,
  saveLedgerPermissions,
} from '../ledger/ledgerApi'
import type { LedgerMember, LedgerPermission } from '../ledger/ledgerRecords'
import type { Ledger } from '../ledger/useLedger'
import { inMemberOrder, memberName } from './memberTexts'

/** Among what a member holds the permission may be named beside the grant's own id. */
const grantedIds = (granted: readonly LedgerPermission[]): string[] =>
  granted.map(({ permissionId, id }) => permissionId || id).filter(Boolean)

interface Options {
  /**
   * Asked again at each opening and each removal, so a role that changes while the page is open
   * counts at once.
   */
  isManageable: () => boolean
  /**
   * Called without waiting, after a removal and after a save that the server refused.
   */
  reload: () => Promise<void>
}

/** The people of a team's book, and what its admin lets them do. */
export function useTeamMembers(ledger: Ledger, { isManageable, reload }: Options) {
  const { bookId } = ledger.books
  const { permissionOptions } = ledger.team
  const members = computed(() => inMemberOrder(ledger.team.members.value))

  // --- rights

  /** Whose rights the sheet shows. It opens once they are known. */
  const selected = shallowRef<{ bookId: string; member: LedgerMember }>()
  const popupVisible = ref(false)
  // What the sheet marks as chosen. A save uses it only to name the wish in `to`.
  const selectedPermissionIds = ref<string[]>([])
  /** What was tapped since the sheet opened. */
  let choices: LedgerPermission[] = []
  const saving = ref(false)
  // With member A tapped and then B, an answer for A that comes late must not fill the sheet of B.
  const reads = newestWins()

  // The rights on show belong to the book that was left. This closes the sheet even during a save,
  // which goes on with the book id kept in `selected`.
  watch(bookId, () => (popupVisible.value = false))

  const isChosen = ({ id }: LedgerPermission) => selectedPermissionIds.value.includes(id)

  async function openPermissions(member: LedgerMember): Promise<void> {
    if (!isManageable() || member.isAdmin || saving.value) return
    const id = bookId.value
    const isNewest = reads.start()
    try {
      // Rights that came with the member are taken as they are, and the options are loaded only
      // while there are none. Both run side by side.
      const [granted] = await Promise.all([
        member.permissions ?? fetchLedgerMemberPermissions(id, member.userId),
        permissionOptions.value.length || ledger.team.loadPermissionOptions(),
      ])
      // Loading may end without an error and still leave no options. The sheet would then have
      // nothing to choose from, and a save would return at once.
      if (!permissionOptions.value.length) throw new Error('权限选项加载失败')
      if (!isNewest() || id !== bookId.value) return // by now it is about somebody else
      selected.value = { bookId: id, member }
      selectedPermissionIds.value = grantedIds(granted)
      choices = []
      popupVisible.value = true
    } catch (failure) {
      // The failure of an outdated read would be told about a member nobody is looking at any
      // more.
      if (!isNewest()) return
      log('error', '[assistant] 成员权限加载失败:', failure)
      showReason(failure, '加载失败，请重试')
    }
  }
  function closePermissions(): void {
    if (!saving.value) popupVisible.value = false
  }

  /** One right of each kind: a choice takes the place of the one before. */
  function withChoice(ids: string[], { id, permissionType }: LedgerPermission): string[] {
    // With options 1 and 2 of one kind and 3 of another, choosing 2 while [1, 3] is held gives [3,
    // 2]. A held id that is not among the options stays.
    const ofKind = permissionOptions.value.filter((one) => one.permissionType === permissionType)
    return [...ids.filter((held) => !ofKind.some((one) => one.id === held)), id]
  }
  function choosePermission(option: LedgerPermission): void {
    if (isChosen(option) || saving.value) return
    // The order counts: on replay a later tap replaces an earlier one of its kind.
    choices = [...choices, option]
    selectedPermissionIds.value = withChoice(selectedPermissionIds.value, option)
  }

  async function saveMemberPermissions(): Promise<void> {
    const target = selected.value
    if (!target || saving.value || !permissionOptions.value.length) return
    saving.value = true
    const { bookId: id, member } = target
    const { userId } = member
    // Filled by `read` and used by `send`, so what goes out rests on the rights read last.
    let permissionIds: string[] = []
    /** The server takes all rights at once, and another admin may have changed those that were not chosen here. */
    async function read(): Promise<boolean> {
      const held = grantedIds(await fetchLedgerMemberPermissions(id, userId))
      permissionIds = choices.reduce(withChoice, held)
      // True when the replay changes nothing. Held [1, 3] with 2 chosen gives [3, 2], where 2 is
      // new, so false; once [3, 2] is held the same replay gives true.
      return permissionIds.length === held.length && permissionIds.every((one) => held.includes(one))
    }
    try {
      await sendChange({
        of: `ledger member ${id} ${userId}`,
        to: selectedPermissionIds.value.join(),
        read,
        // Nothing is sent when the rights already stand as wished.
        send: async (isHeld) => isHeld || saveLedgerPermissions({ bookId: id, userId, permissionIds }),
        isDone: read,
      })
      // Built from the ids that were merged, so rights changed by another admin are kept in the
      // list too.
      const permissions = permissionOptions.value.filter((one) => permissionIds.includes(one.id))
      ledger.team.keepMember({ ...member, permissions })
      popupVisible.value = false
      toast({ title: '权限已保存', icon: 'success' })
    } catch (failure) {
      log('error', '[assistant] 保存成员权限失败:', failure)
      showReason(failure, '保存失败，请重试')
      if (failure instanceof RefusedError) void reload() // the member may have left, say
    } finally {
      saving.value = false
    }
  }

  // --- removing

  /** by the ids of their users */
  const openedRowId = ref('')
  const removingIds = ref<string[]>([])

  async function removeMember(member: LedgerMember): Promise<void> {
    if (!isManageable() || member.isAdmin || removingIds.value.includes(member.userId)) return
    // Taken before the dialog opens, so that a change of book meanwhile can't turn the removal on
    // another book.
    const id = bookId.value
    openedRowId.value = ''
    // Locked before the question is asked, so a second tap opens no second dialog; `finally`
    // unlocks it after a "no" as well. As a list it lets removals of different members overlap.
    removingIds.value = [...removingIds.value, member.userId]
    try {
      const { confirm } = await modal({
        title: '移除成员',
        content: `确认移除${memberName(member)}吗？`,
        confirmColor: DANGER,
      })
      if (!confirm) return
      await sendChange({
        of: `ledger member ${id} ${member.userId}`,
        to: 'removed',
        send: () => removeLedgerMember(id, member.userId),
        // If the user is missing from a freshly fetched list the removal has happened, whoever did
        // it.
        isDone: async () => !(await fetchLedgerMembers(id)).some(({ userId }) => userId === member.userId),
      })
      // Takes the row away at once; the reload then brings the list in line with the server.
      ledger.team.dropMember(member.userId)
      void reload()
    } catch (failure) {
      log('error', '[assistant] 移除成员失败:', failure)
      showReason(failure, '移除失败，请重试')
    } finally {
      removingIds.value = removingIds.value.filter((one) => one !== member.userId)
    }
  }

  return {
    members,
    permissionOptions,
    selected,
    popupVisible,
    isChosen,
    permissionsSaving: saving,
    openPermissions,
    closePermissions,
    choosePermission,
    saveMemberPermissions,
    openedRowId,
    removingIds,
    removeMember,
  }
}
export type TeamMembers = ReturnType<typeof useTeamMembers>
