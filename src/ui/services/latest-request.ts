/** Numbers requests that may overlap, so that only the newest one's answer is applied. */
export class LatestRequest {
  private last = 0;

  /** Begins a request. The returned function tells whether no other has begun since. */
  begin(): () => boolean {
    const request = ++this.last;
    return () => request === this.last;
  }
}
