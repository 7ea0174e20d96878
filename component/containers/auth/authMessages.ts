export const messages = {
  invalidEmail: 'Enter a valid email address.',
  weakPassword: 'Use 8+ characters with an uppercase letter and a number.',
  missingAddress: 'Enter your email address to request a code.',
} as const;
