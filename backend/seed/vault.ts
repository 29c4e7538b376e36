import { MEDIA_TYPE, SAFE_BOX_FILE_TEMPLATE_TYPE, type SafeBoxFileTemplateType } from '../../contract/vault'
import { putPicture } from '../calls/objects'
import { defaultFolderId } from '../records/accounts'
import { blankFolder, blankVaultItem } from '../records/blanks'
import { SLOTS } from '../records/objects'
import type { State } from '../records/state'
import { XIAOMAN } from './accounts'
import { putClip } from './clip'
import type { SeedContext } from './context'
import { dateOf } from './dates'
import { writePaper } from './papers'

const { DEFAULT, PASSWORD, ADDRESS, INVOICE } = SAFE_BOX_FILE_TEMPLATE_TYPE

const FIELDS = {
  [PASSWORD]: ['账号', '密码', '网站', '备注'],
  [ADDRESS]: ['地区', '详细地址', '姓名', '手机号'],
  [INVOICE]: ['名称', '税号', '单位地址', '开户银行', '开户账号'],
}

/** A vault item as the seed tells it: free text, or the values of a template in the order of its fields. */
export interface ItemDraft {
  at: string
  title: string
  text?: string
  template?: keyof typeof FIELDS
  values?: string[]
  photos?: string[]
  hasClip?: boolean
  /** A PDF, with its name. */
  paper?: { drawing: string; name: string }
}

export function addFolder(state: State, owner: string, id: string, name: string, is_inherit = false): string {
  const position = state.folders.filter((folder) => folder.owner === owner).length
  return state.folders.add({ ...blankFolder, id, owner, name, position, is_inherit }).id
}

export function addItem(
  state: State,
  context: SeedContext,
  owner: string,
  folder: string,
  draft: ItemDraft,
): void {
  const { title, text = '', template, values = [], photos = [], hasClip, paper } = draft
  const created_at = dateOf(draft.at, context.now)
  const content = template && FIELDS[template].map((key, index) => ({ key, value: values[index] ?? '' }))
  const pictures = photos.map((photo) => ({
    type: MEDIA_TYPE.IMAGE,
    url: putPicture(state, context, owner, photo, 'vault'),
    ext: 'png',
    mime: 'image/png',
  }))
  const film = hasClip && {
    type: MEDIA_TYPE.VIDEO,
    url: putClip(state, context, owner, 'vault'),
    duration: '4',
    width: 720,
    height: 960,
    ext: 'mp4',
    mime: 'video/mp4',
  }
  state.vaultItems.add({
    ...blankVaultItem,
    id: `item-${state.vaultItems.size + 1}`,
    owner,
    folder,
    title,
    content: content ? JSON.stringify(content) : text,
    template_type: (template ?? DEFAULT) satisfies SafeBoxFileTemplateType,
    medias: [...(film ? [film] : []), ...pictures],
    files: paper ? [{ ...putPaper(state, context, owner, paper.drawing), name: paper.name, created_at }] : [],
    created_at,
  })
}

function putPaper(state: State, { webOrigin }: SeedContext, owner: string, drawing: string) {
  const id = `${SLOTS.vault}/${owner}/${drawing}.pdf`
  const mime = 'application/pdf'
  const size = writePaper(drawing).length
  state.objects.add({ id, owner, is_vault: true, mime, size, drawing })
  return { url: `${webOrigin}/${id}`, ext: 'pdf', mime }
}

const papers: ItemDraft[] = [
  {
    at: '12d 21:30',
    title: '身份证',
    text: '有效期到2036年8月。办事要复印件的话，记得写上“仅供某某事项使用”。',
    photos: ['id-card'],
  },
  {
    at: '75d 20:10',
    title: '护照',
    text: '2028年3月到期，提前半年就可以换。照片在南山图书馆旁边那家拍的，不修图也好看。',
    photos: ['passport'],
  },
  {
    at: '160d 19:40',
    title: '租房合同',
    text: '房东陈阿姨，每月5日前转账。押金条夹在合同最后一页。',
    photos: ['contract'],
    paper: { drawing: 'lease', name: '房屋租赁合同.pdf' },
  },
  {
    at: '420d 10:05',
    title: '毕业证和学位证',
    text: '原件在爸爸家的樟木箱里，这里是扫描件。',
    photos: ['graduation', 'contract'],
  },
]

const everyday: ItemDraft[] = [
  {
    at: '2d 22:15',
    title: '家里的无线网',
    template: PASSWORD,
    values: ['xiaoman-2406', 'chidian-haode-77', '', '路由器在鞋柜上面，断网就拔了数十秒再插。'],
  },
  {
    at: '9d 08:50',
    title: '常用邮箱',
    template: PASSWORD,
    values: ['lin.xiaoman@example.com', 'Guihua#2018-mantou', 'mail.example.com', '找回邮箱填的是爸爸的'],
  },
  {
    at: '33d 12:20',
    title: '工资卡',
    template: PASSWORD,
    values: [
      '6200 0000 0000 1205',
      '和生日无关',
      'bank.example.com',
      '开户行在科技园支行。挂失先打客服，再告诉财务。',
    ],
    photos: ['savings-book'],
  },
  {
    at: '41d 18:00',
    title: '公司收件地址',
    template: ADDRESS,
    values: ['广东省深圳市南山区', '粤海街道科技园文化广场3栋502', '林小满', '13800000001'],
  },
  {
    at: '96d 11:11',
    title: '爸爸家地址',
    template: ADDRESS,
    values: ['浙江省杭州市西湖区', '北山街道曙光新村8幢2单元301', '林建国', '13800000003'],
  },
  {
    at: '120d 15:30',
    title: '工作室开票信息',
    template: INVOICE,
    values: [
      '深圳市南山纪事文化工作室',
      '91440300MA5EXAMPLE',
      '深圳市南山区粤海街道科技园文化广场3栋502',
      '示例银行深圳科技园支行',
      '7550 0000 0000 0001',
    ],
  },
]

const family: ItemDraft[] = [
  {
    at: '6d 20:45',
    title: '爸爸的药',
    text: '降压药早饭后一粒，不能和西柚一起吃。\n过敏：青霉素。\n复诊每三个月一次，市一医院心内科，病历在他书桌左边抽屉。\n他说吃了就是没吃，要看药盒。',
  },
  {
    at: '52d 21:20',
    title: '奶奶的红烧肉',
    text: '五花肉切麻将块，冷水下锅焯。冰糖炒到枣红色，下肉翻匀。\n黄酒没过，不加一滴水。小火九十分钟，最后十分钟开盖收汁。\n奶奶原话：“急什么，肉又不会跑。”',
  },
  {
    at: '210d 16:00',
    title: '小时候的照片',
    text: '从旧相册翻拍的，背面的字是爸爸写的。',
    photos: ['baby-feet', 'courtyard', 'photo-album'],
  },
  { at: '300d 17:30', title: '放风筝那天', text: '爸爸跑起来的样子，只有这四秒。', hasClip: true },
]

/** Three folders with what 林小满 keeps to herself. */
export function vault(state: State, context: SeedContext): void {
  const folders: [string, ItemDraft[]][] = [
    [defaultFolderId(XIAOMAN), everyday],
    [addFolder(state, XIAOMAN, 'folder-papers', '证件'), papers],
    [addFolder(state, XIAOMAN, 'folder-family', '家人'), family],
  ]
  for (const [folder, drafts] of folders)
    for (const draft of drafts) addItem(state, context, XIAOMAN, folder, draft)
}
