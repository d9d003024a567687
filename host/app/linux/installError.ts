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

/** The error for files that are not as our own installation leaves them. The installation then stops. */
export const unsafe = (reason: string): LinuxInstallError =>
  new LinuxInstallError('UNSAFE_INSTALLATION', reason);
