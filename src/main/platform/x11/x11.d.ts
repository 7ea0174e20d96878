/** The few requests that the desktop layer and its tests make. */
declare module 'x11' {
  // One shape serves all kinds of events, so a listener must look at the name before it relies on
  // an optional field.
  export interface XEvent {
    name?: string;
    wid: number;
    atom?: number;
    width?: number;
    height?: number;
    overrideRedirect?: boolean;
    x?: number;
    y?: number;
  }

  // The value may be used only when the error is null.
  type Reply<Value> = (error: Error | null, value: Value) => void;

  export interface Shape {
    Op: { Set: number };
    Kind: { Bounding: number; Input: number };
    /**
     * Each rectangle is x, y, width, height. For a cover of 800 by 600 they are 0, 0, 800, 599 and
     * 0, 599, 799, 1, which leaves out the last pixel.
     */
    Rectangles(operation: number, kind: number, window: number, x: number, y: number, rectangles: number[][]): void;
  }

  export interface TestInput {
    ButtonPress: number;
    ButtonRelease: number;
    MotionNotify: number;
    FakeInput(type: number, detail: number, delay: number, window: number, x: number, y: number): void;
  }

  export interface Xinerama {
    QueryScreens(reply: Reply<{ x: number; y: number; width: number; height: number }[]>): void;
  }

  // Requests that take a reply report failure there; the others return nothing, and their errors
  // arrive later through the 'error' event.
  export interface XClient {
    on(name: 'event', listener: (event: XEvent) => void): void;
    on(name: 'error' | 'end', listener: (error: Error) => void): void;
    require(extension: 'shape', reply: Reply<Shape>): void;
    require(extension: 'xtest', reply: Reply<TestInput>): void;
    require(extension: 'xinerama', reply: Reply<Xinerama>): void;
    /**
     * After unref the open connection alone doesn't keep the process running.
     */
    stream: { unref(): void };
    /**
     * The client picks the number itself, so a window can be named in further requests without
     * waiting for the server.
     */
    AllocID(): number;
    CreateWindow(
      window: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      border: number,
      depth: number,
      kind: number,
      visual: number,
      values: { backgroundPixel: number; overrideRedirect: number },
    ): void;
    MapWindow(window: number): void;
    UnmapWindow(window: number): void;
    MoveResizeWindow(window: number, x: number, y: number, width: number, height: number): void;
    RaiseWindow(window: number): void;
    DestroyWindow(window: number): void;
    ClearArea(window: number, x: number, y: number, width: number, height: number, expose: number): void;
    GetImage(
      format: number,
      drawable: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      reply: Reply<{ data: Buffer }>,
    ): void;
    terminate(): void;
    /**
     * With onlyIfExists false the server makes the atom if it is new.
     */
    InternAtom(onlyIfExists: boolean, name: string, reply: Reply<number>): void;
    ChangeWindowAttributes(window: number, values: { eventMask?: number; backgroundPixel?: number }): void;
    /**
     * Mode 0 replaces the old value. Units is the number of bits in each item, 32 for the words
     * that the connection writes.
     */
    ChangeProperty(mode: number, window: number, property: number, type: number, units: number, data: Buffer): void;
    /**
     * Offset and length count units of 4 bytes, so a length of 65,536 allows 262,144 bytes. A type
     * of 0 accepts whatever type is stored.
     */
    GetProperty(
      remove: number,
      window: number,
      property: number,
      type: number,
      offset: number,
      length: number,
      reply: Reply<{ data: Buffer }>,
    ): void;
    QueryTree(window: number, reply: Reply<{ children: number[] }>): void;
    GetGeometry(window: number, reply: Reply<{ width: number }>): void;
    GetSelectionOwner(selection: number, reply: Reply<number>): void;
    QueryPointer(window: number, reply: Reply<{ rootX: number; rootY: number; keyMask: number }>): void;
    /**
     * The event must be laid out as the 32 bytes of the X protocol; the mask decides which
     * listeners on the window receive it.
     */
    SendEvent(window: number, propagate: boolean, eventMask: number, event: Buffer): void;
  }

  export interface XDisplay {
    client: XClient;
    screen: { root: number; pixel_width: number; pixel_height: number }[];
  }

  const x11: {
    /**
     * Masks are bits to be joined with |. Setting an event mask replaces this client's earlier one
     * on that window, and 0 ends its events.
     */
    eventMask: Record<'PropertyChange' | 'StructureNotify' | 'SubstructureNotify' | 'SubstructureRedirect', number>;
    createClient(
      options: { display?: string; disableBigRequests: boolean },
      ready: (error: Error | undefined, display: XDisplay) => void,
    ): XClient;
  };
  export default x11;
}
