import '#containers/shared-ui/colour-picker/customColourPicker';
import '#containers/shared-ui/date/customDate';
import '#containers/shared-ui/select/customSelect';
import { Shortcuts } from '#containers/shared-ui/shortcuts/shortcuts';
import { Tooltip } from '#containers/shared-ui/tooltip/tooltip';

/** The first element of a kind builds what all of them share; doing it here keeps the first frames free of it. */
export function warmSharedControls(): void {
  for (const tag of ['custom-select', 'custom-colour-picker', 'custom-date']) document.createElement(tag);
  new Tooltip().onInit();
  new Shortcuts().onInit();
}
