// These come with the app itself, and by paths alone: a page that is shown at once has no use for the list of the others.

export const IMAGE_PLACEHOLDER_PATH = '/static/common/placeholders/image.png'
export const CATEGORY_PLACEHOLDER_PATH = '/static/common/placeholders/category.png'
export const USER_AVATAR_PLACEHOLDER_PATH = '/static/common/placeholders/user-avatar.png'
export const NAVIGATION_ICON = '/static/common/icons/navigation.png'
export const CLOSE_ICON = '/static/common/icons/sku-close.svg'
export const BACK_ARROW_ICON = '/static/common/icons/back-arrow.png'
export const SETTINGS_ICON = '/static/pages/user/settings.png'
