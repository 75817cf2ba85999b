import { createApp } from 'vue'
import '@/styles/tokens.css'
import '@/styles/base.css'
import './chat.css'
import ChatApp from './ChatApp.vue'

createApp(ChatApp).mount('#chat')
