/*
 * Sets up keyboard, safe top and the handler for a login's end before mounting, so components
 * start with them in place.
 */
import { createApp } from 'vue'
import '@/styles/tokens.css'
import '@/styles/base.css'
import './chat.css'
import ChatApp from './ChatApp.vue'
import { endChat } from './endChat'
import { followKeyboard } from './followKeyboard'
import { followSafeTop } from './followSafeTop'
import { onLoginEnd } from './server/chatRequest'

followKeyboard()
followSafeTop()
onLoginEnd(endChat)
createApp(ChatApp).mount('#chat')
