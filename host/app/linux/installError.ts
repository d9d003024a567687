type Code = 'UNSAFE_INSTALLATION' | 'RECOVERY_REQUIRED' | 'INSTALL_FAILED';

export class LinuxInstallError extends Error {
  override readonly name = 'LinuxInstallError';
  constructor(
    readonly code: Code,
    /** An error code for the log. It contains no paths or names. */
    readonly reason: string = code,
    options?: ErrorOptions,
  ) {
    super(code, options);
  }
}

/** The error that stops an installation because of something unexpected, as a file that it hasn't written itself. */
export const unsafe = (reason: string): LinuxInstallError =>
  new LinuxInstallError('UNSAFE_INSTALLATION', reason);
