/** Papers that lie in the vaults as PDF. */
const PAPERS: Record<string, { title: string; text: string }> = {
  lease: {
    title: '房屋租赁合同',
    text: `
出租方（甲方）：陈桂珍
承租方（乙方）：林小满

一、甲方将位于深圳市南山区桂庙新村12栋603的房屋出租给乙方居住，建筑面积46平方米，家具家电见附件清单。

二、租期两年。租金每月3800元，押二付一，乙方于每月5日前支付。

三、水、电、燃气和网络费用由乙方承担，物业管理费由甲方承担。

四、屋顶漏水、管道老化等由甲方维修；使用不当造成的损坏由乙方负责。

五、乙方可以在阳台种花、养一只猫。退租时恢复原状，墙上的钉孔不计。

六、任何一方提前解约，应至少提前三十天告知对方。

本合同一式两份，双方各执一份，签字后生效。
`,
  },
}

/**
 * In points, 72 to the inch, so the margin is one inch.
 */
const A4 = { width: 595, height: 842 }
const MARGIN = 72
const TITLE_SIZE = 22
const TEXT_SIZE = 13
const LINE_HEIGHT = 24

/**
 * The font's encoding reads two-byte codes with the high byte first, while Node writes the low one
 * first, hence the swap: "一" gives 4e00.
 */
const hex = (text: string) => Buffer.from(text, 'utf16le').swap16().toString('hex')

/** No line begins with a closing mark. */
const linesOf = (text: string, length: number) =>
  text.split('\n').flatMap((line) => line.match(new RegExp(`.{1,${length}}[，。、；）]?`, 'gu')) ?? [''])

/** One page in a typeface that every reader has for Chinese, so that none has to be put in. */
export function writePaper(name: string): Buffer {
  const paper = PAPERS[name]
  if (!paper) throw new Error(`There is no paper "${name}"`)
  const { title, text } = paper
  // The width holds 451 / 13, so 34 characters; one is held back for the closing mark that linesOf
  // may add to a full line of 33.
  const lines = linesOf(text.trim(), Math.floor((A4.width - 2 * MARGIN) / TEXT_SIZE) - 1)
  // Counts each character as full width: six of them take 132 points, so the title starts at
  // 231.5.
  const titleX = (A4.width - title.length * TITLE_SIZE) / 2
  // PDF measures from the bottom: the top is 770, the title stands at 748 and the text starts at
  // 698.
  const top = A4.height - MARGIN
  const content =
    `BT /F ${TITLE_SIZE} Tf ${titleX} ${top - TITLE_SIZE} Td <${hex(title)}> Tj ET\n` +
    `BT /F ${TEXT_SIZE} Tf ${LINE_HEIGHT} TL ${MARGIN} ${top - 72} Td ` +
    `${lines.map((line) => `<${hex(line)}> Tj T*`).join(' ')} ET`
  // References count places in this list from 1, so "4 0 R" is the fourth entry; a new object
  // belongs at the end.
  return pdf([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${A4.width} ${A4.height}]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>`,
    `<</Length ${content.length}>>stream\n${content}\nendstream`,
    '<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[6 0 R]>>',
    '<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/DW 1000/FontDescriptor 7 0 R/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 2>>/W[1 95 500]>>',
    '<</Type/FontDescriptor/FontName/STSong-Light/Flags 6/FontBBox[-25 -254 1000 880]/ItalicAngle 0/Ascent 880/Descent -120/CapHeight 880/StemV 93>>',
  ])
}

/** The objects behind each other, and the table that says where each begins. */
function pdf(objects: string[]): Buffer {
  // Offsets are counted in characters and equal bytes only because the objects are pure ASCII, the
  // Chinese being in hex.
  let file = '%PDF-1.4\n'
  const starts = objects.map((object, index) => {
    const start = file.length
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    // An entry must be exactly 20 bytes long, which is why a space precedes the line break.
    return `${String(start).padStart(10, '0')} 00000 n \n`
  })
  const count = objects.length + 1
  const table = `xref\n0 ${count}\n0000000000 65535 f \n${starts.join('')}`
  return Buffer.from(
    `${file}${table}trailer<</Size ${count}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF\n`,
  )
}
