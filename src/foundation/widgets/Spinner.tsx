/** Something is under way; the text beside it says what. */
export const Spinner = () => <span className="m-spinner" aria-hidden="true" />
