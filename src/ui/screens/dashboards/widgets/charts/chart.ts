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
    effect(() => this.chart()?.setOption(this.options(), { notMerge: true }));
    inject(DestroyRef).onDestroy(() => {
      this.isOver = true;
      observer.disconnect();
      this.chart()?.dispose();
    });
  }

  private async begin(): Promise<void> {
    const { init } = await import('./chart-library');
    if (this.isOver || this.chart()) return;
    const chart = init(this.element, null, { renderer: this.asPixels() ? 'canvas' : 'svg' });
    chart.on('click', ({ name, seriesName, value }) => {
      this.pointClick.emit({ name, seriesName, value });
    });
    this.chart.set(chart);
  }
}
