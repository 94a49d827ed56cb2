const KEY_OF_INPUT_METHOD = 229

/**
 * Whether a key belongs to words that are still being composed, such as Chinese: there Enter confirms
 * them and Escape drops them. Safari ends the composition before it tells of that key.
 */
export const belongsToInputMethod = ({
  isComposing,
  key,
  keyCode,
}: Pick<KeyboardEvent, 'isComposing' | 'key' | 'keyCode'>): boolean =>
  isComposing || keyCode === KEY_OF_INPUT_METHOD || key === 'Process' || key === 'Unidentified'
