import {
  Component,
  DestroyRef,
  ElementRef,
  afterNextRender,
  effect,
  inject,
  input,
  output,
  signal,
} from '@angular/core';
import type { EChartsOption, EChartsType } from 'echarts';

import { idle } from '../../../../kit/idle';
import { linesIn, nearestLinePoint } from './line-points';
import type { ChartPoint } from './point-to-row';

/**
 * A chart as large as the place that it stands in. The library that draws it loads with the first
 * one. A chart of the page is drawn as SVG, which stays sharp in exports of any size.
 */
@Component({
  selector: 'qx-chart',
  template: '',
  styles: `
    :host {
      display: block;
      width: 100%;
      height: 100%;
      min-height: 0;
    }
  `,
  host: { role: 'img', '[attr.aria-label]': 'label()' },
})
export class ChartComponent {
  private readonly element: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly chart = signal<EChartsType | undefined>(undefined);
  private isOver = false;

  readonly options = input.required<EChartsOption>();
  readonly label = input.required<string>();
  /** Thousands of shapes are faster as pixels. Counts when the chart begins. */
  readonly asPixels = input(false);
  /** A hand shows over what answers a click. */
  readonly clickable = input(false);
  readonly pointClick = output<ChartPoint>();
  readonly widthChange = output<number>();

  constructor() {
    const observer = new ResizeObserver(() => {
      // A chart in a folded section has no size; it begins when it shows.
      if (this.element.clientWidth === 0 || this.element.clientHeight === 0) return;
      this.widthChange.emit(this.element.clientWidth);
      if (this.chart()) this.chart()?.resize();
      else this.begin().catch(reportError);
    });
    afterNextRender(() => observer.observe(this.element));
    effect(() => {
      const cursor = this.clickable() ? 'pointer' : 'default';
      const { series = [], ...options } = this.options();
      const withCursor = [series].flat().map((one) => ({ ...one, cursor }));
      this.chart()?.setOption({ ...options, series: withCursor }, { notMerge: true });
    });
    inject(DestroyRef).onDestroy(() => {
      this.isOver = true;
      observer.disconnect();
      this.chart()?.dispose();
    });
  }

  private async begin(): Promise<void> {
    const { init } = await import('./chart-library');
    // What nobody sees yet waits until the rest is there, but not for long: exports show all of it.
    if (!this.isInView()) await idle(1000);
    if (this.isOver || this.chart()) return;
    const chart = init(this.element, null, { renderer: this.asPixels() ? 'canvas' : 'svg' });
    chart.on('click', ({ name, seriesName, value }) => {
      const hasLines = linesIn(this.options().series).length > 0;
      if (!hasLines) this.pointClick.emit({ name, seriesName, value });
    });
    // Lines are too thin to hit: wherever the click is, it means the nearest point.
    const surface = chart.getZr();
    surface.on('click', ({ offsetX, offsetY }) => {
      const point = nearestLinePoint(chart, this.options(), [offsetX, offsetY]);
      if (point) this.pointClick.emit(point);
    });
    surface.on('mousemove', ({ offsetX, offsetY }) => {
      if (this.clickable() && nearestLinePoint(chart, this.options(), [offsetX, offsetY])) {
        surface.setCursorStyle('pointer');
      }
    });
    this.chart.set(chart);
  }

  private isInView(): boolean {
    const { top, bottom } = this.element.getBoundingClientRect();
    return bottom > 0 && top < innerHeight;
  }
}
