import { Injectable } from '@angular/core';
import { type ActivatedRouteSnapshot, BaseRouteReuseStrategy } from '@angular/router';

/**
 * A screen with several addresses stays when one of them follows on another: that of a new record is
 * followed by that of the stored one, and the user goes on where they were. Such routes name the
 * screen in their data.
 */
@Injectable()
export class KeptScreens extends BaseRouteReuseStrategy {
  override shouldReuseRoute(next: ActivatedRouteSnapshot, now: ActivatedRouteSnapshot): boolean {
    const screen: unknown = next.data['screen'];
    return (
      super.shouldReuseRoute(next, now) || (screen !== undefined && screen === now.data['screen'])
    );
  }
}
