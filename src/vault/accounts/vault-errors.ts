/** Screens recognise both errors by their codes. */

export class VaultLoginRequiredError extends Error {
  /**
   * Being a literal type, it lets a comparison of codes tell the two errors apart.
   */
  readonly code = 'VAULT_LOGIN_REQUIRED'

  constructor(message = 'Sign in to use the knowledge vault.') {
    super(message)
    // Otherwise the name would stay the inherited 'Error'.
    this.name = 'VaultLoginRequiredError'
  }
}

export class VaultClaimPendingError extends Error {
  readonly code = 'VAULT_CLAIM_PENDING'

  constructor(message = 'Finish claiming existing Notes before using the Notes library.') {
    super(message)
    this.name = 'VaultClaimPendingError'
  }
}
