interface LayerOptions {
  className: string;
  /** Marks the layer in the document, so that it is found again. */
  attribute: string;
  sheet: CSSStyleSheet;
}

/** An element over the whole window that open panels move into, where no container can cut them off. */
export class SharedLayer {
  #element: HTMLElement | null = null;

  constructor(private readonly options: LayerOptions) {}

  /** The tree to move a panel into. */
  get tree(): ShadowRoot {
    const { attribute, sheet } = this.options;
    if (!this.#element?.isConnected) this.#element = document.querySelector<HTMLElement>(`[${attribute}="true"]`) ?? this.#create();
    const element = this.#element;
    Object.assign(element.style, { position: 'fixed', inset: '0', zIndex: '10000', display: 'block', pointerEvents: 'none' });
    const tree = element.shadowRoot ?? element.attachShadow({ mode: 'open' });
    if (!tree.adoptedStyleSheets.includes(sheet)) tree.adoptedStyleSheets.push(sheet);
    return tree;
  }

  #create(): HTMLElement {
    const element = document.createElement('div');
    element.className = this.options.className;
    element.setAttribute(this.options.attribute, 'true');
    (document.body ?? document.documentElement).append(element);
    return element;
  }
}
