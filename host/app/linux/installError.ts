type Code = 'UNSAFE_INSTALLATION' | 'RECOVERY_REQUIRED' | 'INSTALL_FAILED';

export class LinuxInstallError extends Error {
  override readonly name = 'LinuxInstallError';
  constructor(
    readonly code: Code,
    /** Says what was wrong, in a word that is safe to log. */
    readonly reason: string = code,
    options?: ErrorOptions,
  ) {
    super(code, options);
  }
}

/** Something on disk, or about this copy, is not as an installation of ours would have left it. */
export const unsafe = (reason: string): LinuxInstallError =>
  new LinuxInstallError('UNSAFE_INSTALLATION', reason);
