/*
 * Checks the arithmetic of pan and zoom on a bare `CanvasView`, which needs no injector. Each test
 * starts from a fresh view of 960 by 640 at zoom 1 without pan, and the expected numbers rest on
 * that. `under` turns a viewport point back into a rounded point of the drawing, to compare what
 * is in sight.
 */
import { describe, expect, it } from 'vitest';

import { CanvasView } from './canvas-view';

describe('CanvasView', () => {
  /** Which point of the drawing lies under a point of the viewport. */
  const under = (view: CanvasView, x: number, y: number) =>
    [(x - view.panX()) / view.zoom(), (y - view.panY()) / view.zoom()].map(Math.round);

  it('zooms about the pointer, between 25 % and 200 %', () => {
    const view = new CanvasView();
    view.panDir(-130, 70);
    const before = under(view, 300, 200);
    for (const [step, end] of [
      [-0.05, 0.25],
      [0.05, 2],
    ] as const) {
      // More turns than needed: 15 lead from 1 to 0.25 and 35 from there to 2, so the rest push
      // against the limit.
      for (let turn = 0; turn < 50; turn += 1) {
        view.zoomAt({ x: 300, y: 200 }, view.zoom() + step);
        expect(under(view, 300, 200)).toEqual(before);
      }
      expect(view.zoom()).toBe(end);
    }
  });

  it('begins with as much of the workflow as can be read, until somebody moves it', () => {
    const view = new CanvasView();
    const parts = [
      { left: 80, right: 1280 },
      { left: 520, right: 1280 },
      { left: 520, right: 840 },
    ];
    const inSight = (width: number) => {
      view.viewportWidth.set(width);
      view.reset(parts);
      return parts.find((part) => {
        const [left, right] = [under(view, 0, 0)[0]!, under(view, width, 0)[0]!];
        return left <= part.left && right >= part.right;
      });
    };
    // At 986 the first part fits at 0.78, still legible; at 860 it would need 0.67, so the second
    // is taken.
    expect([1600, 986, 860, 600].map(inSight)).toEqual([parts[0], parts[0], parts[1], parts[2]]);
    expect(view.isAsBegun()).toBe(true);
    view.panDir(0, 48);
    expect(view.isAsBegun()).toBe(false);
  });

  it('moves no further than it takes to show a card', () => {
    const view = new CanvasView();
    const card = { left: 520, top: 520, right: 840, bottom: 632 };
    view.reveal(card);
    // The card ends at 632, but 24 pixels must stay free below: 640 - 24 - 632 = -16.
    expect([view.panX(), view.panY()]).toEqual([0, -16]);
    view.reveal({ ...card, bottom: 2000 });
    // Now taller than the view, the card is aligned by its top, without free room.
    expect(view.panY()).toBe(-520);
  });

  it('shows what was there before a card opened, unless somebody has moved it', () => {
    const view = new CanvasView();
    // Just wide enough to move the card beside the controls: 986 - 24 - 620 leaves 342, and 340
    // are needed.
    view.viewportWidth.set(986);
    const open = { left: 520, top: 120, right: 1140, bottom: 660 };
    view.zoomAt({ x: 0, y: 0 }, 0.78);
    view.bringUp(open);
    expect([view.zoom(), under(view, 340, 0)[0]! <= open.left]).toEqual([1, true]);
    view.goBack();
    expect([view.panX(), view.panY(), view.zoom()]).toEqual([0, 0, 0.78]);
    view.bringUp(open);
    // This pan makes `goBack` drop the remembered view, so the zoom stays at 1.
    view.panDir(0, 48);
    view.goBack();
    expect(view.zoom()).toBe(1);
  });

  it('goes to the nearest card when none is left in sight', () => {
    const view = new CanvasView();
    view.moveTo({ x: 0, y: -5000 });
    view.findAgain([{ left: 520, top: 520, right: 840, bottom: 632 }]);
    expect(under(view, 0, 0)[1]).toBeLessThan(520);
    const { panY } = view;
    const before = panY();
    // The card's center is in sight now, so its distance is 0 and nothing moves.
    view.findAgain([{ left: 520, top: 520, right: 840, bottom: 632 }]);
    expect(panY()).toBe(before);
  });

  it('draws the same part until a pan leaves its margin', () => {
    const view = new CanvasView();
    // Without this start the lower edge, 640 + 320, lies exactly on a tile border, and the next
    // pan would already change the part.
    view.panDir(-10, -10);
    const before = view.drawn();
    view.panDir(0, -100);
    // Compares identity: an equal box must leave the former object in place.
    expect(view.drawn()).toBe(before);
    view.panDir(0, -4000);
    expect(view.drawn().top).toBeGreaterThan(3000);
  });
});
