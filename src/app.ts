import { createPinia } from 'pinia'
import App from './App.vue'
import { appConfig } from './config/app'
import { routes } from './config/pages'
import { createHostApp } from './host/start'

createHostApp(App, { routes, config: appConfig }).use(createPinia()).mount('#app')
