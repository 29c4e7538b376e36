import type { ConfirmDialogPlugin } from '@contract/shell'
import { showModal } from '../dialogs'

export const confirmDialog = (): ConfirmDialogPlugin => ({
  showConfirm: (options, answer) =>
    void showModal(options).then(({ confirm }) => answer({ confirmed: confirm })),
})
