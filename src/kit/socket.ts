import { controlled } from './controls'
import { runAndReport } from './errors'

interface SocketListeners {
  open?: () => void
  message?: (text: string) => void
  error?: () => void
  close?: () => void
}

export interface Socket {
  send(text: string): void
  /** No listener is called after this. */
  close(): void
}

export const connect = controlled('socket.connect', (url: string, listeners: SocketListeners): Socket => {
  const socket = new WebSocket(url)
  socket.onopen = () => runAndReport(() => listeners.open?.())
  socket.onmessage = ({ data }) => runAndReport(() => listeners.message?.(String(data)))
  socket.onerror = () => runAndReport(() => listeners.error?.())
  socket.onclose = () => runAndReport(() => listeners.close?.())
  return {
    send: (text) => socket.send(text),
    close() {
      socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null
      socket.close()
    },
  }
})
