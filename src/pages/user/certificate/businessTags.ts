import type { BusinessTag, CertificationApplication } from './certification'

/** Values and labels stand once each; the first one wins. */
export function cleanBusinessTags(tags: readonly BusinessTag[]): BusinessTag[] {
  const cleaned: BusinessTag[] = []
  for (const { val, label } of tags) {
    const isTaken = cleaned.some((one) => one.val === val || one.label === label)
    if (val && label && !isTaken) cleaned.push({ val, label })
  }
  return cleaned
}

type TagFields = Pick<CertificationApplication, 'businessTags' | 'businessTagNames'>

/** What an earlier application chose, as far as it is still offered: by its value, else by its name. */
export function preferredTagValue({ businessTags, businessTagNames }: TagFields, offered: BusinessTag[]): string {
  const byValue = businessTags.find((val) => offered.some((tag) => tag.val === val))
  const byName = businessTagNames
    .map((label) => offered.find((tag) => tag.label === label)?.val)
    .find((val) => val !== undefined)
  return byValue ?? byName ?? ''
}

export function tagNamesOf({ businessTags, businessTagNames }: TagFields, offered: BusinessTag[]): string[] {
  if (businessTagNames.length) return businessTagNames
  return businessTags.flatMap((val) => offered.find((tag) => tag.val === val)?.label ?? [])
}
