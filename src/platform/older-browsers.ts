// What the app or a library uses, and the oldest browsers that the app runs in lack.

/** iPhones that end with iOS 16. */
URL.canParse ??= (address, base) => {
  try {
    return Boolean(new URL(address, base))
  } catch {
    return false
  }
}
