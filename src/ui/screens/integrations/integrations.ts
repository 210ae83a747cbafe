/*
 * Brings the lists of all connector kinds together under one search and one choice of kind. Each
 * list keeps its own records and filters; this class holds the shared query and the chosen kind,
 * and derives tabs, sections and the page state from them. Requests in the address are read by
 * effects, opened once what they name is there, and then taken out of the address again. That
 * navigation, links and the way back all pass through one subscription, which decides whether an
 * open editor has to be left.
 */
import {
  Component,
  DestroyRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
  viewChild,
  viewChildren,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import {
  GuardsCheckStart,
  NavigationEnd,
  NavigationSkipped,
  NavigationStart,
  Router,
  RouterLink,
} from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { moveFocus } from '../../kit/menu/arrow-keys';
import { FloatingPanelDirective } from '../../kit/menu/floating-panel';
import { type PanelPlace, positionsAt } from '../../kit/menu/panel-place';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { PageStateComponent } from '../../kit/page/page-state';
import { SearchFieldComponent } from '../../kit/small/search-field';
import { TabDirective, TabsDirective } from '../../kit/tabs/tabs';
import { backLinkLabel, safeReturnUrl } from '../../services/return-link';
import { SyncRefreshService } from '../../services/sync-refresh';
import { holdEdits } from '../../services/unsaved-edits';
import { CONNECTOR_KINDS } from './connector-kinds';
import { ConnectorEditor, editorTabOf } from './editor/connector-editor';
import { ConnectorEditorComponent } from './editor/connector-editor-view';
import { ConnectorInstallation } from './install/connector-installation';
import { ApiConnectors } from './list/api-connectors';
import { ConnectorSectionComponent } from './list/connector-section';
import { DatabaseConnectorList } from './list/database-connector-list';
import { DatabaseConnectors } from './list/database-connectors';
import { McpServerList } from './mcp/mcp-server-list';
import { ConnectorRemoval } from './usages/connector-removal';
import { WAYS_TO_ADD, type WayToAdd, installFromGallery } from './ways-to-add';

/**
 * A tab id beside those of the kinds, so no kind may use it as its own id.
 */
const ALL_KINDS = 'all';

/** Everything outside of Orvane that workflows, dashboards, apps and agents can call. */
@Component({
  selector: 'qx-integrations',
  imports: [
    ConnectorEditorComponent,
    ConnectorSectionComponent,
    FloatingPanelDirective,
    IconButtonComponent,
    IconComponent,
    PageHeaderComponent,
    PageStateComponent,
    RouterLink,
    SearchFieldComponent,
    TabDirective,
    TabsDirective,
  ],
  providers: [
    ApiConnectors,
    ConnectorEditor,
    ConnectorInstallation,
    ConnectorRemoval,
    DatabaseConnectors,
    ...CONNECTOR_KINDS.map(({ list }) => list),
  ],
  templateUrl: './integrations.html',
  styleUrl: './integrations.css',
})
export default class IntegrationsComponent {
  protected readonly editor = inject(ConnectorEditor);
  private readonly injector = inject(Injector);
  private readonly router = inject(Router);
  private readonly search = viewChild(SearchFieldComponent);
  private readonly shown = viewChildren(ConnectorSectionComponent);
  private readonly addMenu = viewChild(FloatingPanelDirective);

  /** From the address: the kind to show, and where the user came from. */
  readonly kind = input<string>();
  readonly returnTo = input<string>();
  /** What to open: an API, with a tab of its editor; a database; something new. */
  readonly edit = input<string>();
  readonly tab = input<string>();
  readonly connection = input<string>();
  /**
   * Both this and `open` can name a way to add by its id. Here 'database' also chooses the kind,
   * and `open` also takes 'mcp'.
   */
  readonly new = input<string>();
  readonly open = input<string>();

  /**
   * The lists are provided by this component, so they live as long as the screen does. The call to
   * inject works only while the fields are being set up.
   */
  protected readonly sections = CONNECTOR_KINDS.map((kind) => ({ kind, list: inject(kind.list) }));
  private readonly lists = this.sections.map(({ list }) => list);
  protected readonly ways = WAYS_TO_ADD;
  protected readonly ownTools = inject(McpServerList);

  protected readonly chosenKind = signal(ALL_KINDS);
  protected readonly query = signal('');
  /**
   * The counts follow the filters: with 3 and 2 connectors left by a search, the first tab says 5.
   */
  protected readonly tabs = computed(() => {
    const kinds = this.sections.map(({ kind: { id, label }, list }) => ({
      id,
      label,
      count: list.filtered().length,
    }));
    const count = kinds.reduce((sum, kind) => sum + kind.count, 0);
    return [{ id: ALL_KINDS, label: 'All', count }, ...kinds];
  });
  protected readonly shownSections = computed(() =>
    this.sections.filter(({ kind }) => [ALL_KINDS, kind.id].includes(this.chosenKind())),
  );
  protected readonly isLoading = computed(() => this.lists.some((list) => list.isBusy()));
  /** Nothing moves what the user is about to open: the kinds appear together. */
  protected readonly hasLoaded = linkedSignal<boolean, boolean>({
    source: () => this.lists.every((list) => list.state() !== 'loading'),
    // Once true, it stays true. When a refresh puts a list back to 'loading', this gives false ||
    // true, so the page does not fall back to its loading state.
    computation: (isLoaded, before) => isLoaded || before?.value === true,
  });
  /**
   * The order matters. Records in a single list are enough for 'content', even if another list
   * failed. Without records, 'empty' needs every list to be empty: one that failed beside empty
   * ones still gives 'content'.
   */
  protected readonly state = computed(() => {
    if (!this.hasLoaded()) return 'loading';
    if (this.lists.some((list) => list.records().length > 0)) return 'content';
    return this.lists.every((list) => list.state() === 'empty') ? 'empty' : 'content';
  });
  /** What could not be read again. What was there before still shows. */
  protected readonly gaps = computed(() =>
    this.lists
      .flatMap((list) => (list.state() === 'error' ? [] : list.loadError() || []))
      .join(' '),
  );

  protected readonly returnUrl = computed(() => safeReturnUrl(this.router, this.returnTo()));
  protected readonly returnText = computed(() =>
    backLinkLabel(this.router, this.returnUrl(), 'Back'),
  );
  protected readonly moveFocus = moveFocus;
  protected readonly menuPlace = (): PanelPlace => ({
    positions: positionsAt(6, ['below-end', 'below-start']),
  });

  constructor() {
    useScreenKeys({ 'mod+f': () => this.search()?.focus() });
    holdEdits(this.editor);
    // The lists may already hold a search. The first that is not blank wins, and setQuery then
    // gives it to all of them, so that the field and the lists agree.
    this.query.set(this.lists.map((list) => list.filters().search).find(Boolean) ?? '');
    this.setQuery(this.query());
    this.refresh();
    const owner = inject(DestroyRef);
    inject(SyncRefreshService).whenApplied(['connectors'], () => this.refresh(), owner);
    effect(() => {
      // A connection or a new database wins over the kind in the address. An id that is not among
      // the kinds shows all of them.
      const kind = this.connection() || this.new() === 'database' ? 'database' : this.kind();
      const isKnown = CONNECTOR_KINDS.some(({ id }) => id === kind);
      this.chosenKind.set(isKnown && kind ? kind : ALL_KINDS);
    });
    // These three use effect, inject or takeUntilDestroyed without an injector, so they have to be
    // called from the constructor.
    this.openWhatIsAskedFor();
    this.leaveEditorByLink();
    this.comeBackFromEditor();
  }

  protected refresh(): void {
    // Each list reads on its own; none waits for another.
    for (const list of this.lists) void list.refresh();
  }

  protected setQuery(query: string): void {
    this.query.set(query);
    for (const list of this.lists) list.setFilters({ search: query });
  }

  /** To the first connector that it found. */
  protected leaveSearch(event: Event): void {
    event.preventDefault();
    // Only the sections on the page are looked at, so a match of a kind that is not shown is
    // passed over.
    this.shown()
      .find((section) => section.list().filtered().length > 0)
      ?.focus();
  }

  protected clearFilters(): void {
    this.query.set('');
    for (const list of this.lists) list.clearFilters();
    this.search()?.focus();
  }

  protected readonly isAdding = computed(() => this.addMenu()?.isOpen() ?? false);

  protected toggleAddMenu(): void {
    const menu = this.addMenu();
    menu?.toggle();
    menu?.element?.querySelector('button')?.focus();
  }

  protected add(way: WayToAdd): void {
    this.addMenu()?.close();
    void way.open(this.injector);
  }

  protected openGallery(): void {
    void installFromGallery(this.injector);
  }

  /** Once it is there. Then the address forgets it, so that it can be asked for again. */
  private openWhatIsAskedFor(): void {
    const apis = inject(ApiConnectors).integrations;
    const databases = inject(DatabaseConnectorList);
    // The request dealt with last. With nothing asked for, `now` is three spaces, not an empty
    // string, so that case also gets past the check and is noted here. This is what lets the same
    // link work a second time.
    let asked = '';
    effect(() => {
      const now = [this.edit(), this.connection(), this.new(), this.open()].join(' ');
      const api = apis().find(({ id }) => id === this.edit());
      const database = databases.records().find(({ id }) => id === this.connection());
      const way =
        this.open() === 'mcp'
          ? { open: () => this.ownTools.showThisComputer() }
          : this.ways.find(({ id }) => id === this.new() || id === this.open());
      // Stops when the request was dealt with, or when it names something that is not in the lists
      // yet. The effect has read the records, so it runs again when they arrive.
      if (now === asked || (now.trim() && !api && !database && !way)) return;
      asked = now;
      // Opening may read signals of its own, and these must not make this effect run again.
      untracked(() => {
        if (api) void this.editor.openInstead(api, editorTabOf(this.tab()));
        else if (database) void databases.open(database);
        else void way?.open(this.injector);
        if (now.trim()) this.forgetAsked();
      });
    });
  }

  /** The editor has no address of its own, so a link to the list and the way back lead from it there. */
  private leaveEditorByLink(): void {
    // Only NavigationStart tells whether the browser's back or forward button began it, so this is
    // kept for the later events.
    let isWayBack = false;
    this.router.events.pipe(takeUntilDestroyed()).subscribe((event) => {
      if (event instanceof NavigationStart) isWayBack = Boolean(event.restoredState);
      const navigation = this.router.currentNavigation();
      if (!this.editor.draft() || !navigation) return;
      // It never comes so far when it has led out of a dialog.
      if (isWayBack && event instanceof GuardsCheckStart) {
        // The address stays as it is, and the way back closes the editor instead of leaving the
        // screen.
        navigation.abort();
        void this.editor.leave();
      }
      // The second when the address stays the same.
      if (!(event instanceof NavigationEnd || event instanceof NavigationSkipped)) return;
      const opensAnother = this.router.parseUrl(event.url).queryParamMap.has('edit');
      // An address replaced in place is what forgetAsked does right after opening something, and
      // must not close it. One with `edit` is left to openWhatIsAskedFor, which puts the other API
      // into the editor.
      if (!navigation.extras.replaceUrl && !opensAnother) void this.editor.leave();
    });
  }

  /** To the connector that was edited. */
  private comeBackFromEditor(): void {
    let wasOpen = false;
    effect(() => {
      const isOpen = this.editor.draft() !== null;
      // Untracked, so that only opening and closing run this effect. Without an id there is no
      // connector to go to.
      const id = untracked(this.editor.stored)?.id;
      if (wasOpen && !isOpen && id) {
        const show = () => this.shown().forEach((section) => section.show(id));
        // The sections are looked up only after the page has been drawn without the editor. An
        // effect gives no injection context when it runs, hence the injector.
        afterNextRender(show, { injector: this.injector });
      }
      wasOpen = isOpen;
    });
  }

  private forgetAsked(): void {
    // What was asked for may have chosen the kind.
    const kind = this.chosenKind() === ALL_KINDS ? null : this.chosenKind();
    // The kind is written in the same step: if only `connection` went, the effect in the
    // constructor would go back to the kind in the address. Merging keeps the other parameters,
    // such as `returnTo`, and replacing keeps the request out of the history.
    void this.router.navigate([], {
      queryParams: { kind, edit: null, tab: null, connection: null, new: null, open: null },
      queryParamsHandling: 'merge',
      replaceUrl: true,
    });
  }
}
