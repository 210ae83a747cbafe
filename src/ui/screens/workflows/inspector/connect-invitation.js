/**
 * Shows a title, a text and a row of links in a step that lacks a connector or a database. The
 * input `missing` picks the entry of INVITATIONS, and the template draws it. Each link leads to
 * the integrations page with parameters that say what to open there and where to return to, the
 * latter built from the workflow being edited.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { WorkflowEditing } from '../editing/workflow-editing';
import { stepsTabOf } from './workflow-address';
/**
 * The keys are the values that `missing` may have. Each `open` is spread into the query parameters
 * of its link, so `{ kind: 'database', new: '1' }` becomes `kind=database&new=1` beside
 * `returnTo`.
 */
const INVITATIONS = {
    connector: {
        title: 'No external connectors yet',
        text: 'Git & GitHub is built in and ready to use above. A connector adds anything else this workflow can call — Slack, your own API, a tool your team runs. Install one and its actions appear here automatically.',
        actions: [
            { label: 'Browse connectors', open: { open: 'catalog' } },
            { label: 'Add your own API', open: { open: 'builder' } },
            { label: 'Connect a database', open: { kind: 'database', new: '1' } },
            { label: 'Connect a remote runtime', open: { open: 'mcp' } },
        ],
    },
    database: {
        title: 'Connect a database once',
        text: 'This step can use PostgreSQL, MySQL/MariaDB, Oracle, SQL Server, or SQLite. Credentials are encrypted and shared safely with dashboards and workflows.',
        actions: [{ label: 'Connect a database', open: { kind: 'database', new: '1' } }],
    },
};
/** Stands in a step that has nothing to work with yet, and leads to where that is set up. */
let ConnectInvitationComponent = class ConnectInvitationComponent {
    editing = inject(WorkflowEditing);
    missing = input.required();
    /**
     * The template reads the title without asking whether there is an entry, so `missing` has to
     * be one of the keys above.
     */
    invitation = computed(() => INVITATIONS[this.missing()]);
    returnTo = computed(() => stepsTabOf(this.editing.workflow()));
};
// The class is bound with `let` because the decorated result takes its place here, before it is
// exported.
ConnectInvitationComponent = __decorate([
    Component({
        selector: 'qx-connect-invitation',
        imports: [RouterLink],
        template: `
    <strong>{{ invitation().title }}</strong>
    <p>{{ invitation().text }}</p>
    <div>
      @for (action of invitation().actions; track action.label) {
        <a
          class="qx-button qx-button-small"
          routerLink="/integrations"
          [queryParams]="{ returnTo: returnTo(), ...action.open }"
          >{{ action.label }}</a
        >
      }
    </div>
  `,
        styleUrl: './connect-invitation.css',
    })
], ConnectInvitationComponent);
export { ConnectInvitationComponent };
