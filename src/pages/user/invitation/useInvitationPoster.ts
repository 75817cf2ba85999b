import { ref } from 'vue'
import { ASSET_GROUPS, assetUrl } from '@/base/media/assets'
import {
  isCancelledOrGuarded,
  isPermissionError,
  markPermissionDenied,
  showPermissionSettingsModal,
} from '@/base/permission'
import { canvas } from '@/host/canvas'
import { now } from '@/host/clock'
import { fileExists, removeFile, writePng, type LocalPath } from '@/host/files'
import { imageInfo, saveToAlbum } from '@/host/media'
import { toast } from '@/host/ui'

export const POSTER = { id: 'invitationPosterCanvas', width: 600, height: 900 }
/** where the template leaves room for the code */
const CODE = { x: 168, y: 358, size: 264 }

/** A picture to hand on: the platform's template with the buyer's own code on it. */
export function useInvitationPoster() {
  const posterPath = ref<LocalPath>('')
  const generating = ref(false)
  const saving = ref(false)
  /** the code that the poster shows */
  let drawnCode = ''

  async function draw(code: string): Promise<LocalPath> {
    const { id, width, height } = POSTER
    const [template, codeFile] = await Promise.all([
      imageInfo(assetUrl(ASSET_GROUPS.user.invitationPosterTemplate)),
      writePng(code, `invitation-qr-${now()}.png`),
    ])
    try {
      const poster = canvas(id)
      if (!poster) throw new Error('the page has gone')
      poster.drawImage(template.path, 0, 0, width, height)
      poster.drawImage(codeFile, CODE.x, CODE.y, CODE.size, CODE.size)
      await poster.draw()
      return await poster.toTempFile({ x: 0, y: 0, width, height, destWidth: width, destHeight: height })
    } finally {
      void removeFile(codeFile)
      void removeFile(template.path)
    }
  }

  return {
    posterPath,
    generating,
    saving,

    /** Once for each code, as long as its file is there. */
    async generatePoster(code: string): Promise<LocalPath> {
      if (generating.value) throw new Error('海报正在生成')
      generating.value = true
      try {
        if (code !== drawnCode || !(await fileExists(posterPath.value))) {
          posterPath.value = await draw(code)
          drawnCode = code
        }
        return posterPath.value
      } finally {
        generating.value = false
      }
    },

    async savePoster(): Promise<void> {
      if (saving.value || !posterPath.value) return
      saving.value = true // no look at an earlier refusal: iOS has a right of its own for adding pictures, and says no at once
      try {
        await saveToAlbum(posterPath.value)
        toast({ title: '已保存到相册', icon: 'success' })
      } catch (failure) {
        if (isCancelledOrGuarded(failure)) toast({ title: '已取消保存' })
        else if (isPermissionError(failure)) {
          markPermissionDenied('album')
          showPermissionSettingsModal('album')
        } else toast({ title: '保存失败，请稍后重试' })
      } finally {
        saving.value = false
      }
    },
  }
}
