import { write } from '#core/elements/write';
import type { AuthAlert } from '../authAlert';
import type { AuthPages } from '../authPages';
import { CodeInputs, verificationInputIds } from './codeInputs';

type CodeFlow = 'email-verification' | 'password-reset';

interface CodeStepState {
  flow: CodeFlow | null;
  email: string;
  /** The message says where the code is instead, or why there is none. */
  isCodeMailed?: false;
}

interface CodeStepTexts {
  title: string;
  message: string;
  submit: string;
  resend: string;
  back: string;
}

const defaultTexts: CodeStepTexts = {
  title: 'Enter Code.',
  message: 'Enter the 5-digit code we sent to your email.',
  submit: 'Continue',
  resend: 'Resend Code',
  back: 'Back To Login',
};

/** The page for a five-digit code. It serves two flows; the state says which. */
export class CodeStep {
  codeStepState: CodeStepState = { flow: null, email: '' };
  readonly inputs = new CodeInputs();

  constructor(
    private readonly pages: AuthPages,
    private readonly alert: AuthAlert,
  ) {}

  open(state: CodeStepState, texts: Partial<CodeStepTexts>): void {
    this.setCodeStepState(state, texts);
    this.inputs.clear();
    this.pages.toggleUserForm('verify');
    this.inputs.focusFirst();
  }

  close(): void {
    this.inputs.clear();
    // The page keeps its texts: it may show for a moment longer.
    this.codeStepState = { flow: null, email: '' };
  }

  /** Gives the code, or null after saying what is missing. */
  readCode(kind: 'verification' | 'reset'): string | null {
    if (this.inputs.isComplete) return this.inputs.code;
    this.showIssue(`Enter the full 5-digit ${kind} code.`);
    this.inputs.focusFirstEmpty();
    return null;
  }

  refuse(text: string): void {
    this.inputs.clear();
    this.showIssue(text);
    this.inputs.focusFirst();
  }

  showIssue(text: string): void {
    this.alert.showAuthIssue(text, verificationInputIds);
  }

  private setCodeStepState(state: CodeStepState, texts: Partial<CodeStepTexts>): void {
    this.codeStepState = state;
    const { title, message, submit, resend, back } = { ...defaultTexts, ...texts };
    write('codeStepTitle', title);
    write('verifyMessage', message);
    write('verifyTargetEmail', state.isCodeMailed === false ? '' : `Code sent to ${state.email}`);
    write('codeStepSubmitLabel', submit);
    write('codeStepResendButton', resend);
    write('codeStepBackButton', back);
  }
}
