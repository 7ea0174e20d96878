/*
 * Builds the markup that each picker puts in its shadow tree: a trigger, a hidden input and the
 * panel with its hex field, channel rows and ready colours. Two small tables feed the repeated
 * parts, so a new ready colour takes one more entry. CustomColourPicker, ColourPanel and
 * PresetSwatches find their parts by these classes and data attributes, so both sides must change
 * together.
 */
import { html } from '#core/markup';

/**
 * The keys end up in data-channel, and ColourPanel looks up the split colour by them, so they must
 * match the Channel type.
 */
const channels = { r: 'Red', g: 'Green', b: 'Blue' };

/**
 * Write keys as "#" and six lower-case digits: PresetSwatches compares them as plain text with the
 * normalised colour. A key of '#FFF' would still pick white, but would not be marked as chosen.
 */
const presets = {
  '#ffffff': 'White',
  '#e5e5e5': 'Off white',
  '#8f9393': 'Grey',
  '#5b5e5e': 'Reading grey',
  '#1f3244': 'Blue solid',
  '#0cab45': 'Positive green',
  '#d94a4e': 'Negative red',
  '#ffa8cd': 'Pink',
};

export const colourPickerTemplate = html`
  <div class="colour-picker-container">
    <button type="button" class="colour-picker-trigger" aria-label="Select colour" aria-haspopup="dialog">
      <span class="colour-picker-swatch" aria-hidden="true"></span>
      <span class="colour-picker-value">#FFFFFF</span>
    </button>
    <input type="hidden" class="colour-picker-hidden" />
    <div class="colour-picker-panel" role="dialog" aria-label="Choose a colour">
      <div class="panel-body">
        <div class="panel-preview">
          <span class="panel-swatch" aria-hidden="true"></span>
          <input type="text" class="panel-hex" maxlength="7" autocomplete="off" spellcheck="false" aria-label="Hex colour" />
        </div>
        <div class="panel-sliders">
          ${Object.entries(channels).map(
            ([channel, name]) => html`
              <div class="slider-row">
                <span aria-hidden="true">${channel.toUpperCase()}</span>
                <input type="range" class="slider" data-channel="${channel}" min="0" max="255" value="255" aria-label="${name}" />
                <input type="number" class="slider-value" data-channel="${channel}" min="0" max="255" value="255" aria-label="${name} value" />
              </div>
            `,
          )}
        </div>
        <div class="panel-presets" role="listbox" aria-label="Preset colours" aria-orientation="horizontal">
          ${Object.entries(presets).map(
            ([colour, name]) => html`
              <button
                type="button"
                class="preset-swatch"
                role="option"
                data-colour="${colour}"
                aria-label="${name}"
                style="--preset-colour: ${colour}"
              ></button>
            `,
          )}
        </div>
      </div>
    </div>
  </div>
`;
