/** The token with which the played carrier vouches for a phone number. Each is good once. */
export const quickLoginToken = (phone: string) => `carrier.${phone}.${crypto.randomUUID()}`

export const phoneOfQuickLoginToken = (token: string) => /^carrier\.(1\d{10})\.[\da-f-]{36}$/.exec(token)?.[1]
