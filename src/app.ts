import { pinia } from './ahead'
import App from './App.vue'
import { appConfig } from './config/app'
import { routes } from './config/pages'
import { createHostApp } from './host/start'
import { installLoginGuard } from './utils/loginGuard'

installLoginGuard() // before anything else that follows navigations
createHostApp(App, { routes, config: appConfig }).use(pinia).mount('#app')
