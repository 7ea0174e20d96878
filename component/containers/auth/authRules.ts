export const emailRegex = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
export const passwordRegex = /^(?=.*[A-Z])(?=.*\d).{8,}$/s;
export const usernameRegex = /^[A-Za-z0-9_-]{3,30}$/;
export const verificationInputIds = [0, 1, 2, 3, 4].map((position) => `verificationDigit${position}`);

export const messages = {
  invalidEmail: 'Enter a valid email address.',
  weakPassword: 'Use 8+ characters with an uppercase letter and a number.',
  missingAddress: 'Enter your email address to request a code.',
} as const;
