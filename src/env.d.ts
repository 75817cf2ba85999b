/// <reference types="vite/client" />

interface ImportMetaEnv {
  readonly [name: `VITE_${string}`]: string
}

declare module '*.vue' {
  import type { DefineComponent } from 'vue'
  const component: DefineComponent
  export default component
}
