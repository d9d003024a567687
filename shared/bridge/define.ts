/**
 * A channel is declared once, in one line of this folder. From the tree of declarations follow the type of
 * `window.lorewick`, the type of the host's handler table and, at run time, the bridge object itself.
 */
export type ArgumentKind = 'record' | 'text' | 'any' | readonly string[];

export interface RequestDeclaration<Arguments extends unknown[] = unknown[], Answer = unknown> {
  readonly channel: string;
  /** One for each argument that is sent: what a caller passes beyond them is cut off. */
  readonly kinds: readonly ArgumentKind[];
  types?(...sent: Arguments): Answer;
}

export interface EventDeclaration<Payload = unknown> {
  readonly event: string;
  readonly types?: Payload;
}

/**
 * An argument declared "record" must arrive as a plain object, ['id'] as one whose "id" is a text, and "text" as a
 * string. "any" is for handlers that have an answer of their own to an argument of the wrong kind.
 */
export const request = <Arguments extends unknown[], Answer>(
  channel: string,
  ...kinds: ArgumentKind[]
): RequestDeclaration<Arguments, Answer> => ({ channel, kinds });

export const event = <Payload>(name: string): EventDeclaration<Payload> => ({ event: name });

export interface BridgeTree {
  readonly [name: string]: RequestDeclaration | EventDeclaration | BridgeTree;
}

/** What the interface sees: functions that answer later, and subscriptions that answer how to end them. */
export type Operations<Tree> = {
  readonly [Name in keyof Tree]: Tree[Name] extends RequestDeclaration<infer Arguments, infer Answer>
    ? (...sent: Arguments) => Promise<Answer>
    : Tree[Name] extends EventDeclaration<infer Payload>
      ? (callback: (payload: Payload) => void) => () => void
      : Operations<Tree[Name]>;
};

/** What the host must offer: a handler for each request, none for events. */
export type HandlersOf<Tree, Sender = unknown> = {
  [Name in keyof Tree as Tree[Name] extends EventDeclaration<infer _Payload>
    ? Tree[Name] extends RequestDeclaration
      ? Name
      : never
    : Name]: Tree[Name] extends RequestDeclaration<infer Arguments, infer Answer>
    ? (this: Sender, ...received: Arguments) => Answer | Promise<Answer>
    : HandlersOf<Tree[Name], Sender>;
};
