import { createApp } from 'vue'
import '@/styles/tokens.css'
import '@/styles/base.css'
import './chat.css'
import ChatApp from './ChatApp.vue'
import { followKeyboard } from './followKeyboard'

followKeyboard()
createApp(ChatApp).mount('#chat')
