/** For fields that may hold an account or a password: the keyboard must not change what is typed. */
export const AS_TYPED = { autocapitalize: 'off', autocorrect: 'off', spellcheck: false } as const
