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
  isManageable: () => boolean
  reload: () => Promise<void>
}

/** The people of a team's book, and what its admin lets them do. */
export function useTeamMembers(ledger: Ledger, { isManageable, reload }: Options) {
  const { bookId, permissionOptions } = ledger
  const members = computed(() => inMemberOrder(ledger.members.value))

  // --- rights

  /** Whose rights the sheet shows. It opens once they are known. */
  const selected = shallowRef<{ bookId: string; member: LedgerMember }>()
  const popupVisible = ref(false)
  const selectedPermissionIds = ref<string[]>([])
  /** What the member held as the sheet opened, and the kinds of rights that have been changed here since. */
  let heldIds: string[] = []
  const changedKinds = new Set<number | undefined>()
  const saving = ref(false)
  const reads = newestWins()

  watch(bookId, () => (popupVisible.value = false))

  const isChosen = ({ id }: LedgerPermission) => selectedPermissionIds.value.includes(id)
  const kindOf = (id: string) => permissionOptions.value.find((one) => one.id === id)?.permissionType

  async function openPermissions(member: LedgerMember): Promise<void> {
    if (!isManageable() || member.isAdmin || saving.value) return
    const id = bookId.value
    const isNewest = reads.start()
    try {
      const [granted] = await Promise.all([
        member.permissions ?? fetchLedgerMemberPermissions(id, member.userId),
        permissionOptions.value.length || ledger.loadPermissionOptions(),
      ])
      if (!permissionOptions.value.length) throw new Error('权限选项加载失败')
      if (!isNewest() || id !== bookId.value) return // by now it is about somebody else
      selected.value = { bookId: id, member }
      selectedPermissionIds.value = heldIds = grantedIds(granted)
      changedKinds.clear()
      popupVisible.value = true
    } catch (failure) {
      if (!isNewest()) return
      log('error', '[assistant] 成员权限加载失败:', failure)
      showReason(failure, '加载失败，请重试')
    }
  }
  function closePermissions(): void {
    if (!saving.value) popupVisible.value = false
  }

  /** One right of each kind: a choice takes the place of the one before. */
  function choosePermission(option: LedgerPermission): void {
    if (isChosen(option) || saving.value) return
    const ofKind = permissionOptions.value
      .filter((one) => one.permissionType === option.permissionType)
      .map(({ id }) => id)
    selectedPermissionIds.value = [...selectedPermissionIds.value.filter((id) => !ofKind.includes(id)), option.id]
  }

  async function saveMemberPermissions(): Promise<void> {
    const target = selected.value
    if (!target || saving.value || !permissionOptions.value.length) return
    saving.value = true
    const { bookId: id, member } = target
    const { userId } = member
    // they stay changed when he goes back after a lost answer
    for (const one of selectedPermissionIds.value) if (!heldIds.includes(one)) changedKinds.add(kindOf(one))
    const isChanged = (one: string) => changedKinds.has(kindOf(one))
    const changed = selectedPermissionIds.value.filter(isChanged)
    const fetchIds = async () => grantedIds(await fetchLedgerMemberPermissions(id, userId))
    let permissionIds: string[] = []
    try {
      await sendChange({
        of: `ledger member ${id} ${userId}`,
        to: changed.join(),
        /** The server takes all rights at once, and another admin may have changed the others. */
        read: async () => (permissionIds = [...(await fetchIds()).filter((one) => !isChanged(one)), ...changed]),
        send: async () => changed.length && saveLedgerPermissions({ bookId: id, userId, permissionIds }),
        async isDone() {
          permissionIds = await fetchIds()
          return changed.every((one) => permissionIds.includes(one))
        },
      })
      const permissions = permissionOptions.value.filter((one) => permissionIds.includes(one.id))
      ledger.keepMember({ ...member, permissions })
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
    const id = bookId.value
    openedRowId.value = ''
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
        isDone: async () => !(await fetchLedgerMembers(id)).some(({ userId }) => userId === member.userId),
      })
      ledger.dropMember(member.userId)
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
