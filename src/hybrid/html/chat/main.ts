import { createApp } from 'vue'
import '@/styles/tokens.css'
import '@/styles/base.css'
import './chat.css'
import ChatApp from './ChatApp.vue'
import { followKeyboard } from './followKeyboard'
import { endChat } from './launch/endChat'
import { onLoginEnd } from './server/chatRequest'

followKeyboard()
onLoginEnd(endChat)
createApp(ChatApp).mount('#chat')
