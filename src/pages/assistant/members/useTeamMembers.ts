import { computed, ref, shallowRef, watch } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { listOf } from '@/base/lists/paging'
import { sendOnce } from '@/base/request/sendOnce'
import { showFailure } from '@/base/request/showError'
import { isSameId, toText } from '@/base/values'
import { log } from '@/host/log'
import { modal, toast } from '@/host/ui'
import {
  fetchLedgerMemberPermissions,
  fetchLedgerMembers,
  removeLedgerMember,
  saveLedgerPermissions,
  type LedgerMember,
  type LedgerPermission,
} from '../ledger/ledgerApi'
import type { Ledger } from '../ledger/useLedger'
import { inMemberOrder, isAdminMember, memberName } from './memberTexts'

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
  const saving = ref(false)
  const reads = newestWins()

  watch(bookId, () => (popupVisible.value = false))

  const isChosen = ({ id }: LedgerPermission) => selectedPermissionIds.value.includes(toText(id))

  async function openPermissions(member: LedgerMember): Promise<void> {
    if (!isManageable() || isAdminMember(member) || saving.value) return
    const id = bookId.value
    const isNewest = reads.start()
    try {
      const granted: { permissionId?: string; id?: string }[] = Array.isArray(member.permissions)
        ? member.permissions
        : listOf(await fetchLedgerMemberPermissions(id, member.userId))
      if (!isNewest() || id !== bookId.value) return // by now it is about somebody else
      selected.value = { bookId: id, member }
      selectedPermissionIds.value = granted.map((one) => toText(one.permissionId ?? one.id)).filter(Boolean)
      popupVisible.value = true
    } catch (failure) {
      if (!isNewest()) return
      log('error', '[assistant] 成员权限加载失败:', failure)
      showFailure(failure, '加载失败，请重试')
    }
  }
  function closePermissions(): void {
    if (!saving.value) popupVisible.value = false
  }

  /** One right of each kind: a choice takes the place of the one before. */
  function choosePermission(option: LedgerPermission): void {
    if (isChosen(option) || saving.value) return
    const ofKind = permissionOptions.value
      .filter((one) => Number(one.permissionType) === Number(option.permissionType))
      .map(({ id }) => toText(id))
    selectedPermissionIds.value = [
      ...selectedPermissionIds.value.filter((id) => !ofKind.includes(id)),
      toText(option.id),
    ]
  }

  async function saveMemberPermissions(): Promise<void> {
    const target = selected.value
    if (!target || saving.value) return
    saving.value = true
    const permissionIds = selectedPermissionIds.value
    const { userId } = target.member
    try {
      await sendOnce(`ledger rights ${target.bookId} ${userId} ${permissionIds.join()}`, {
        send: () => saveLedgerPermissions({ bookId: target.bookId, userId, permissionIds }).then(() => true),
        async find() {
          const links = listOf(await fetchLedgerMemberPermissions(target.bookId, userId))
          const held = links.map((one) => toText(one.permissionId ?? one.id))
          return held.length === permissionIds.length && held.every((id) => permissionIds.includes(id))
            ? true
            : undefined
        },
      })
      ledger.keepMember({ ...target.member, permissions: permissionOptions.value.filter(isChosen) })
      popupVisible.value = false
      toast({ title: '权限已保存', icon: 'success' })
    } catch (failure) {
      log('error', '[assistant] 保存成员权限失败:', failure)
      showFailure(failure, '保存失败，请重试')
    } finally {
      saving.value = false
    }
  }

  // --- removing

  const openedRowId = ref('')
  const removingIds = ref<string[]>([])

  async function removeMember(member: LedgerMember): Promise<void> {
    if (!isManageable() || isAdminMember(member) || removingIds.value.includes(member.id)) return
    const id = bookId.value
    openedRowId.value = ''
    removingIds.value = [...removingIds.value, member.id]
    try {
      const { confirm } = await modal({ title: '移除成员', content: `确认移除${memberName(member)}吗？` })
      if (!confirm) return
      await sendOnce(`ledger remove ${id} ${member.userId}`, {
        send: () => removeLedgerMember(id, member.userId).then(() => true),
        async find() {
          const left = listOf(await fetchLedgerMembers(id))
          return left.some((one) => isSameId(one.userId, member.userId)) ? undefined : true
        },
      })
      ledger.dropMember(member.id)
      void reload()
    } catch (failure) {
      log('error', '[assistant] 移除成员失败:', failure)
      showFailure(failure, '移除失败，请重试')
    } finally {
      removingIds.value = removingIds.value.filter((one) => one !== member.id)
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
