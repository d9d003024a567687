/**
 * Each channel between interface and host is declared once, in this folder. The declarations determine the type of
 * `window.lorewick`, the type of the host's table of handlers and, at run time, the bridge object itself.
 */
export type ArgumentKind = 'record' | 'text' | 'any' | readonly string[];

export interface RequestDeclaration<Arguments extends unknown[] = unknown[], Result = unknown> {
  readonly channel: string;
  /** The kind of each argument. Arguments beyond these are dropped. */
  readonly kinds: readonly ArgumentKind[];
  types?(...sent: Arguments): Result;
}

export interface EventDeclaration<Payload = unknown> {
  readonly event: string;
  readonly types?: Payload;
}

/**
 * Declares a request. The host checks the kinds of its arguments: "text" is a string, "record" a plain object, and
 * ['id'] an object with a string as `id`. "any" isn't checked, for handlers that do so themselves.
 */
export const request = <Arguments extends unknown[], Result>(
  channel: string,
  ...kinds: ArgumentKind[]
): RequestDeclaration<Arguments, Result> => ({ channel, kinds });

export const event = <Payload>(name: string): EventDeclaration<Payload> => ({ event: name });

export interface BridgeTree {
  readonly [name: string]: RequestDeclaration | EventDeclaration | BridgeTree;
}

/** The type of `window.lorewick`: a request returns a promise, and subscribing to an event returns `unsubscribe`. */
export type Operations<Tree> = {
  readonly [Name in keyof Tree]: Tree[Name] extends RequestDeclaration<infer Arguments, infer Result>
    ? (...sent: Arguments) => Promise<Result>
    : Tree[Name] extends EventDeclaration<infer Payload>
      ? (callback: (payload: Payload) => void) => () => void
      : Operations<Tree[Name]>;
};

/** The type of the host's table of handlers: one for each request, none for events. */
export type HandlersOf<Tree, Sender = unknown> = {
  [Name in keyof Tree as Tree[Name] extends EventDeclaration<infer _Payload>
    ? Tree[Name] extends RequestDeclaration
      ? Name
      : never
    : Name]: Tree[Name] extends RequestDeclaration<infer Arguments, infer Result>
    ? (this: Sender, ...received: Arguments) => Result | Promise<Result>
    : HandlersOf<Tree[Name], Sender>;
};
