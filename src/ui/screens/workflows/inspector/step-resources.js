var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Injectable, inject, signal } from '@angular/core';
import { IPC } from '#shared/channels';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
const UNKNOWN = { tables: [] };
/**
 * What steps can work with. Each list is read once, when the canvas opens: null until the answer is
 * there, and empty without one.
 */
let StepResources = class StepResources {
    ipc = inject(IpcClient);
    state = {
        connectors: signal(null),
        connectorTools: signal([]),
        templates: signal([]),
        connections: signal(null),
        databases: signal(new Map()),
    };
    underWay = new Set();
    connectors = this.state.connectors.asReadonly();
    connectorTools = this.state.connectorTools.asReadonly();
    templates = this.state.templates.asReadonly();
    connections = this.state.connections.asReadonly();
    /** The workflows that a step can run. The host of the canvas names them. */
    workflows = signal([]);
    async load() {
        const { connectors, connectorTools, templates, connections } = this.state;
        const orNone = (answer) => answer.catch(() => []);
        await Promise.all([
            orNone(this.ipc.invoke(IPC.connectors.list)).then((list) => connectors.set(list)),
            orNone(this.ipc.invoke(IPC.connectors.tools)).then((list) => connectorTools.set(list)),
            orNone(this.ipc.invoke(IPC.apps.templatesList)).then((list) => templates.set(list)),
            orNone(this.ipc.invoke(IPC.dataSources.list)).then((list) => connections.set(list)),
        ]);
    }
    databaseOf(connectionId) {
        return this.state.databases().get(connectionId) ?? UNKNOWN;
    }
    /** Reads the tables of a connection, unless they are known. After a failure it tries again. */
    async loadTables(connectionId) {
        const isKnown = this.databaseOf(connectionId).tables.length > 0;
        // A template names its connection only when the step runs.
        if (!connectionId || connectionId.includes('{{') || isKnown)
            return;
        if (this.underWay.has(connectionId))
            return;
        this.underWay.add(connectionId);
        const contents = await this.ipc
            .invoke(IPC.dataSources.introspect, { connectionId })
            .then((tables) => ({ tables }))
            .catch((error) => ({
            tables: [],
            error: failureText(error, 'The tables of this database could not be read.'),
        }));
        this.underWay.delete(connectionId);
        this.state.databases.update((known) => new Map(known).set(connectionId, contents));
    }
};
StepResources = __decorate([
    Injectable()
], StepResources);
export { StepResources };
