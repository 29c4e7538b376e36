import { controlled } from './controls'
import { shielded } from './errors'

export interface SocketListeners {
  open?: () => void
  message?: (text: string) => void
  error?: () => void
  close?: () => void
}

export interface Socket {
  send(text: string): void
  /** Nothing is told afterwards. */
  close(): void
}

export const connect = controlled('socket.connect', (url: string, listeners: SocketListeners): Socket => {
  const socket = new WebSocket(url)
  socket.onopen = () => shielded(() => listeners.open?.())
  socket.onmessage = ({ data }) => shielded(() => listeners.message?.(String(data)))
  socket.onerror = () => shielded(() => listeners.error?.())
  socket.onclose = () => shielded(() => listeners.close?.())
  return {
    send: (text) => socket.send(text),
    close() {
      socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null
      socket.close()
    },
  }
})
