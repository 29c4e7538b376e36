import { bus } from '@/kit/bus'
import {
  deleteSchool,
  fetchUserProfile,
  type ProfileSchoolForm,
  saveSchool,
  toSchoolForms,
} from '@/utils/profile'

const wordsOf = ({ schoolName, educationLevel, admissionTime, graduationTime, ...more }: ProfileSchoolForm) =>
  JSON.stringify(
    [schoolName, educationLevel, admissionTime, graduationTime, more.major, more.experience].map((word) =>
      word.trim(),
    ),
  )

/**
 * Versions of a school that were sent without an answer, by the words that it had before: the service may have one of
 * them, and the form may be opened again before anybody knows.
 */
const sentVersions = new Map<string, ProfileSchoolForm[]>()
bus.on('user:session-ended', () => sentVersions.clear())

/** The service knows schools by their place alone, which another phone may have changed. */
export function useSchoolSaving(opened: () => ProfileSchoolForm | undefined) {
  /** Of a new school. */
  let newVersions: ProfileSchoolForm[] = []

  const versions = (): ProfileSchoolForm[] => {
    const known = opened()
    return known ? [...(sentVersions.get(wordsOf(known)) ?? []), known] : newVersions
  }

  function keepVersions(sent: ProfileSchoolForm[]): void {
    const known = opened()
    if (known) sentVersions.set(wordsOf(known), sent)
    else newVersions = sent
  }

  /** -1 if the school isn't there, undefined if that can't be found out. */
  async function findPlace(): Promise<number | undefined> {
    if (!versions().length) return -1
    const [, answer] = await fetchUserProfile({}, { isShowToast: true })
    if (!answer) return undefined
    const schools = toSchoolForms(answer.profile.schools)
    const places = versions().map((school) => {
      const isSame = (other?: ProfileSchoolForm) => other !== undefined && wordsOf(other) === wordsOf(school)
      const known = Number(school.id)
      return isSame(schools[known]) ? known : schools.findIndex(isSame)
    })
    return places.find((place) => place >= 0) ?? -1
  }

  /** Returns whether the service has it now. */
  async function save(form: Omit<ProfileSchoolForm, 'id'>): Promise<boolean> {
    const place = await findPlace()
    if (place === undefined) return false
    const sent = { ...form, id: opened()?.id ?? '' }
    const [error] = await saveSchool(form, place < 0 ? undefined : place)
    if (error?.code === 0) keepVersions([...versions().filter((school) => school !== opened()), sent])
    if (error) return false
    keepVersions([])
    bus.emit('profile-school-changed', { before: opened(), after: sent })
    return true
  }

  /** Returns whether it is gone: also if another phone has deleted it. */
  async function remove(): Promise<boolean> {
    const place = await findPlace()
    if (place === undefined || (place >= 0 && (await deleteSchool(place))[0])) return false
    bus.emit('profile-school-changed', { before: opened() })
    return true
  }

  return { save, remove }
}
