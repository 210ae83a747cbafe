/** A part of a picture, as PNG. */
export interface PictureTile {
  readonly x: number;
  readonly y: number;
  readonly png: Uint8Array;
}

/** What the thread that puts pictures together does. */
export interface PictureCalls {
  /** One PNG out of tiles that cover the whole of it. */
  join: {
    input: {
      readonly width: number;
      readonly height: number;
      readonly tiles: readonly PictureTile[];
    };
    result: Uint8Array;
  };
}
