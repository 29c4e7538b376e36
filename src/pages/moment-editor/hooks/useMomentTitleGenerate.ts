import { ref } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { generateMomentTitle } from '@/utils/moment/calls'
import { toastHelper } from '@/utils/toast'

/** Asks for a title that fits the text. */
export function useMomentTitleGenerate(form: { title: string; content: string }) {
  const page = useThisPage()
  const isGeneratingTitle = ref(false)

  async function handleGenerateTitle(): Promise<void> {
    if (isGeneratingTitle.value) return
    if (!form.content.trim()) return toastHelper.showToast({ title: '请先输入内容' })
    const before = form.title
    isGeneratingTitle.value = true
    const [, title] = (await page.waitFor('正在生成标题...', generateMomentTitle(form.content))) ?? []
    isGeneratingTitle.value = false
    // A title that the user has typed meanwhile stays.
    if (!title || form.title !== before) return
    form.title = title
    toastHelper.showToast({ title: '生成成功', icon: 'success' })
  }

  return { isGeneratingTitle, handleGenerateTitle }
}
