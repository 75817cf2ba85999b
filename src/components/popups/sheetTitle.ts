import type { InjectionKey, Ref } from 'vue'

/** The head of a sheet tells it what it is called. */
export const sheetTitleKey: InjectionKey<Ref<string>> = Symbol('sheet title')
