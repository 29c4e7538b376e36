import { type DeviceCalls, UPDATE_METHOD, UPDATE_TYPE } from '../../contract/device'
import { hashOf, signJwt } from '../records/secrets'
import { call, type Handlers } from './call'
import { id, text } from './forms'

const SPEECH_TOKEN_LIFE = 600

export const device: Handlers<DeviceCalls> = {
  'device/register': call(
    {
      deviceToken: id,
      pushPlatform: () => 'umeng' as const,
      deviceBrand: text,
      deviceModel: text,
      osVersion: text,
      language: text,
      timezone: text,
      appKey: text,
    },
    ({ deviceToken, deviceBrand, deviceModel }, { state, user, session }) => {
      const model = `${deviceBrand} ${deviceModel}`.trim()
      state.devices.add({ id: hashOf(deviceToken), owner: user.id, session: session!.id, model })
    },
  ),

  'asr/temp_token': call({}, (_, { state, user, now }) => ({
    app_id: 'mivra-speech',
    cluster_id: 'mandarin',
    token: signJwt({ sub: user.id, iat: now, exp: now + SPEECH_TOKEN_LIFE }, state.settings.token_secret),
  })),

  'check/update': call({}, (_, { state, headers }) => {
    const { update } = state.settings
    const ownVersion = headers.get('app-version') ?? ''
    return {
      version: ownVersion,
      content: '',
      has_update: update !== undefined && update.version !== ownVersion,
      url: '',
      update_type: UPDATE_TYPE.UNKNOWN,
      update_method: UPDATE_METHOD.UNKNOWN,
      ...update,
    }
  }),
}
