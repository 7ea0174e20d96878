export const verificationInputIds = [0, 1, 2, 3, 4].map((position) => `verificationDigit${position}`);

export const messages = {
  invalidEmail: 'Enter a valid email address.',
  weakPassword: 'Use 8+ characters with an uppercase letter and a number.',
  missingAddress: 'Enter your email address to request a code.',
} as const;
