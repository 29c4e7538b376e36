import { bus } from '@/kit/bus'
import {
  deleteSchool,
  fetchUserProfile,
  type ProfileSchoolForm,
  saveSchool,
  toSchoolForms,
} from '@/utils/profile'
import { NO_ANSWER } from '@/utils/request'

const wordsOf = ({ schoolName, educationLevel, admissionTime, graduationTime, ...more }: ProfileSchoolForm) =>
  JSON.stringify(
    [schoolName, educationLevel, admissionTime, graduationTime, more.major, more.experience].map((word) =>
      word.trim(),
    ),
  )

const isSame = (one: ProfileSchoolForm | undefined, other: ProfileSchoolForm) =>
  one !== undefined && wordsOf(one) === wordsOf(other)

/**
 * Versions of a school that were sent without an answer, by its former place and words: the service may have one of
 * them, and the form may be opened again before anybody knows.
 */
const keyOf = (school: ProfileSchoolForm) => `${school.id} ${wordsOf(school)}`
const sentVersions = new Map<string, ProfileSchoolForm[]>()
bus.on('user:session-ended', () => sentVersions.clear())

/** The service knows schools by their place alone, which another phone may have changed. */
export function useSchoolSaving(opened: () => ProfileSchoolForm | undefined) {
  /** How many schools are left if a deletion without an answer has arrived. */
  let countAfterDeletion: number | undefined
  /** Of a new school. */
  let newVersions: ProfileSchoolForm[] = []

  const versions = (): ProfileSchoolForm[] => {
    const known = opened()
    return known ? [...(sentVersions.get(keyOf(known)) ?? []), known] : newVersions
  }

  function keepVersions(sent: ProfileSchoolForm[]): void {
    const known = opened()
    if (known) sentVersions.set(keyOf(known), sent)
    else newVersions = sent
  }

  async function fetchSchools(): Promise<ProfileSchoolForm[] | undefined> {
    const [, answer] = await fetchUserProfile({}, { isShowToast: true })
    return answer && toSchoolForms(answer.profile.schools)
  }

  /** -1 if the school isn't there. */
  function findPlace(schools: ProfileSchoolForm[]): number {
    const known = opened()
    // Another school may have the same words.
    if (known && isSame(schools[Number(known.id)], known)) return Number(known.id)
    const places = versions().map((school) => {
      const place = Number(school.id)
      return isSame(schools[place], school) ? place : schools.findIndex((other) => isSame(other, school))
    })
    return places.find((place) => place >= 0) ?? -1
  }

  /** Returns whether the service has it now. */
  async function save(form: Omit<ProfileSchoolForm, 'id'>): Promise<boolean> {
    const schools = await fetchSchools()
    if (!schools) return false
    const place = findPlace(schools)
    const sent = { ...form, id: opened()?.id ?? '' }
    const [error] = await saveSchool(form, place < 0 ? undefined : place)
    if (error?.code === NO_ANSWER) keepVersions([...versions().filter((school) => school !== opened()), sent])
    if (error) return false
    keepVersions([])
    bus.emit('profile-school-changed', { before: opened(), after: sent })
    return true
  }

  /** Returns whether it is gone: also if another phone has deleted it. */
  async function remove(): Promise<boolean> {
    const schools = await fetchSchools()
    if (!schools) return false
    const place = findPlace(schools)
    if (place >= 0 && schools.length !== countAfterDeletion) {
      const [error] = await deleteSchool(place)
      if (error?.code === NO_ANSWER) countAfterDeletion = schools.length - 1
      if (error) return false
    }
    bus.emit('profile-school-changed', { before: opened() })
    return true
  }

  return { save, remove }
}
