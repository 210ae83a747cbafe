// Every process offers abort signals; the language's own library does not name them. Where the
// platform's types are loaded, its full declaration counts.
interface AbortSignal {
  readonly aborted: boolean;
}
