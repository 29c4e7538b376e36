import { UPDATE_METHOD, UPDATE_TYPE } from '../../contract/device'
import { hashOf, signJwt } from '../records/secrets'
import { call } from './call'
import { id, text } from './forms'

const SPEECH_TOKEN_LIFE = 600

export const device = [
  call(
    'device/register',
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

  call('asr/temp_token', {}, (_, { state, user, now }) => ({
    app_id: 'mivra-speech',
    cluster_id: 'mandarin',
    token: signJwt({ sub: user.id, iat: now, exp: now + SPEECH_TOKEN_LIFE }, state.settings.token_secret),
  })),

  call('check/update', {}, (_, { state, headers }) => ({
    version: headers.get('app-version') ?? '',
    content: '',
    has_update: false,
    url: '',
    update_type: UPDATE_TYPE.UNKNOWN,
    update_method: UPDATE_METHOD.UNKNOWN,
    ...state.settings.update,
  })),
]
