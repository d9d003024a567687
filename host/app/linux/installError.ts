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

/** The error that stops an installation because of something unexpected, such as a file of another program. */
export const unsafe = (reason: string): LinuxInstallError =>
  new LinuxInstallError('UNSAFE_INSTALLATION', reason);
