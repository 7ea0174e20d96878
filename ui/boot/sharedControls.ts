import '#containers/shared-ui/select/customSelect';
import { Tooltip } from '#containers/shared-ui/tooltip/tooltip';

/** The first element of a kind builds what all of them share; doing it here keeps the first frames free of it. */
export function warmSharedControls(): void {
  for (const tag of ['custom-select']) document.createElement(tag);
  new Tooltip().onInit();
}
