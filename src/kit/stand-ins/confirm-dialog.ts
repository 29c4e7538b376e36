import { showModal } from '../dialogs'

export interface ConfirmDialogPlugin {
  showConfirm(
    options: { title?: string; content?: string; confirmText?: string; cancelText?: string },
    answer: (answer: { confirmed: boolean }) => void,
  ): void
}

declare module '../plugins' {
  interface Plugins {
    UniConfirmDialogModule: ConfirmDialogPlugin
  }
}

export const confirmDialog = (): ConfirmDialogPlugin => ({
  showConfirm: (options, answer) =>
    void showModal(options).then(({ confirm }) => answer({ confirmed: confirm })),
})
