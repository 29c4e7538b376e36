import { areaList } from '@vant/area-data'

/** A part of the country as the map service tells it, with the code of the region in which it lies. */
interface Region {
  adcode: string
  name: string
  level: string
  parent: string
}

const COUNTRY = '100000'

/** What the map service calls the parts into which a municipality falls. */
const MUNICIPAL_PARTS: Record<string, string> = {
  110100: '北京城区',
  120100: '天津城区',
  310100: '上海城区',
  500100: '重庆城区',
  500200: '重庆郊县',
}

const read = (list: Record<string, string>, level: string, parentOf: (adcode: string) => string): Region[] =>
  Object.entries(list).map(([adcode, name]) => ({
    adcode,
    name: MUNICIPAL_PARTS[adcode] ?? name,
    level,
    parent: parentOf(adcode),
  }))

const provinceOf = (adcode: string) => `${adcode.slice(0, 2)}0000`
const cityOf = (adcode: string) => `${adcode.slice(0, 4)}00`

/** 香港 and 澳门 fall into districts at once; what lies in 台湾省 the service doesn't know. */
const isSpecial = (adcode: string) => /^8[12]/.test(adcode)
const isKnown = ({ adcode, level }: Region) =>
  level === 'province' || !(adcode.startsWith('71') || (level === 'city' && isSpecial(adcode)))

export const regions: Region[] = [
  { adcode: COUNTRY, name: '中国', level: 'country', parent: '' },
  ...read(areaList.province_list, 'province', () => COUNTRY),
  ...read(areaList.city_list, 'city', provinceOf),
  ...read(areaList.county_list, 'district', (adcode) => (isSpecial(adcode) ? provinceOf : cityOf)(adcode)),
].filter(isKnown)

// Real answers aren't always tidy: blanks around a name, an entry without one, a code that comes twice.
regions.find(({ name }) => name === '中山市')!.name = ' 中山市 '
const untidy = { level: 'city', parent: '440000' }
regions.push({ adcode: '442100', name: '', ...untidy }, { adcode: '440300', name: '深圳市', ...untidy })
