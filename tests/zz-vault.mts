import { startWorld, signIn, onPage, control, BIOMETRICS_PASS } from './world.ts'
const world = await startWorld()
await world.order('notify', { notifications: [] })
const shots = '/tmp/shots/'
let n = 0
try {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'v')
  phone.on('console', (m) => { if (m.type() === 'error') console.log('console:', m.text().slice(0, 300)) })
  const shot = async (name: string) => { await phone.waitForTimeout(700); await phone.screenshot({ path: `${shots}v${String(++n).padStart(2, '0')}-${name}.png` }) }
  await signIn(phone, '13800000001')
  await phone.waitForTimeout(500)
  const vault = onPage(phone, 'pages/vault/index')
  await phone.getByText('我的', { exact: true }).last().click()
  await phone.getByText('去存储').click()
  await shot('lock')
  await phone.keyboard.type('111111')
  await shot('wrong')
  await phone.keyboard.type('135790')
  await vault.getByText('隐私实时保护中').waitFor()
  await shot('open')
  await vault.getByLabel('显示内容').first().click()
  await vault.getByLabel('显示内容').nth(1).click()
  await shot('revealed')
  await vault.getByLabel('文件夹').click()
  await shot('folders')
  await vault.getByText('编辑', { exact: true }).click()
  await shot('folders-edit')
  await vault.getByText('+ 新增文件夹').click()
  await shot('folder-new')
  await phone.keyboard.type('旅行')
  await vault.getByText('确定', { exact: true }).click()
  await vault.getByText('添加成功').waitFor({ timeout: 2000 }).catch(() => console.log('no toast'))
  await shot('folder-added')
} catch (e) { console.log(String(e).slice(0, 600)) } finally { await world.stop?.(); process.exit(0) }
