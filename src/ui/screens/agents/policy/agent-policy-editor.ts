/*
 * Holds one agent policy while the user edits it, and hands the whole policy back after each edit.
 * The policy from outside is normalized into a writable state, and the summary, the descriptions
 * and the lists are computed from that state. The editing methods all end in update, which merges
 * a patch into the state, normalizes the result, stores it and emits it. Tools and paths live in
 * the policy as text, joined with commas and line breaks, and are split into arrays for reading.
 */
import { Component, computed, input, linkedSignal, output, signal } from '@angular/core';

import { CONFIGURABLE_AGENT_TOOLS } from '#shared/agent/actions';
import {
  type AgentPolicy,
  DEFAULT_AGENT_POLICY,
  DEFAULT_PROTECTED_PATHS,
  normalizeAgentPolicy,
  splitPolicyList,
} from '#shared/agent/policy';
import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { CommandTrialComponent } from './command-trial';
import { approvalModes, commandPolicies, summarizePolicy, toolScopes } from './policy-options';

/**
 * These are also the tools that an agent with the readOnly scope is taken to have had, see
 * setToolScope.
 */
const lookTools = CONFIGURABLE_AGENT_TOOLS.filter(({ mutating }) => !mutating);
const changeTools = CONFIGURABLE_AGENT_TOOLS.filter(({ mutating }) => mutating);

let instances = 0;

/** Edits what an agent may do on its own. Its owner saves what it reports. */
@Component({
  selector: 'qx-agent-policy-editor',
  imports: [CommandTrialComponent, IconButtonComponent, IconComponent],
  host: { role: 'region', 'aria-label': 'Agent policy' },
  templateUrl: './agent-policy-editor.html',
  styleUrl: './agent-policy-editor.css',
})
export class AgentPolicyEditorComponent {
  /** Anything; what is missing or unknown takes the built-in default. */
  readonly policy = input<unknown>();
  readonly defaultPolicy = input<AgentPolicy>(DEFAULT_AGENT_POLICY);
  readonly heading = input('Agent policy');
  readonly subheading = input(
    'What this agent may do on its own when it works in a workspace: approvals, tools, shell commands and protected files.',
  );
  /** The whole policy after each change of the user. */
  readonly policyChange = output<AgentPolicy>();

  protected readonly counted = counted;
  protected readonly approvalModes = approvalModes;
  protected readonly toolScopes = toolScopes;
  protected readonly commandPolicies = commandPolicies;
  protected readonly toolGroups = [
    { label: 'Look', tools: lookTools, changes: false },
    { label: 'Change', tools: changeTools, changes: true },
  ];
  /**
   * The first editor gets qx-policy-1 and the next qx-policy-2, so names built on it do not clash
   * when two editors share a document.
   */
  protected readonly name = `qx-policy-${++instances}`;

  /**
   * Follows the input, yet can be set by update in between. If the owner does not feed an emitted
   * policy back, the edit stays until the input changes.
   */
  protected readonly state = linkedSignal(() => normalizeAgentPolicy(this.policy()));
  protected readonly pathDraft = signal('');

  protected readonly summary = computed(() => summarizePolicy(this.state()));
  protected readonly scopeDescription = computed(
    () => toolScopes.find(({ id }) => id === this.state().toolScope)?.description,
  );
  protected readonly commandDescription = computed(
    () => commandPolicies.find(({ id }) => id === this.state().commandPolicy)?.description,
  );
  protected readonly customTools = computed(() => splitPolicyList(this.state().customTools));
  protected readonly allowlist = computed(() => splitPolicyList(this.state().commandAllowlist));
  protected readonly protectedPaths = computed(() => splitPolicyList(this.state().protectedPaths));
  protected readonly missingDefaultPaths = computed(() =>
    DEFAULT_PROTECTED_PATHS.some((path) => !this.protectedPaths().includes(path)),
  );
  /**
   * Compares text, so order counts: the default paths with .env moved to the end are no longer the
   * default.
   */
  protected readonly isDefault = computed(
    () =>
      JSON.stringify(this.state()) === JSON.stringify(normalizeAgentPolicy(this.defaultPolicy())),
  );

  protected update(patch: Partial<AgentPolicy>): void {
    const policy = normalizeAgentPolicy({ ...this.state(), ...patch });
    this.state.set(policy);
    this.policyChange.emit(policy);
  }

  /** The first time, the chosen tools are those that the agent had until now. */
  protected setToolScope(toolScope: AgentPolicy['toolScope']): void {
    const { toolScope: before, customTools } = this.state();
    // A blank list stands for "nothing chosen yet". A list from before survives a switch to all
    // tools and back.
    const isFirst = toolScope === 'custom' && !customTools.trim();
    const had = before === 'readOnly' ? lookTools : CONFIGURABLE_AGENT_TOOLS;
    this.update({
      toolScope,
      ...(isFirst && { customTools: had.map(({ id }) => id).join(',') }),
    });
  }

  protected toggleTool(id: string): void {
    const chosen = this.customTools();
    const wanted = chosen.includes(id) ? chosen.filter((each) => each !== id) : [...chosen, id];
    // Filters the catalogue and not the chosen ids: the stored list keeps the catalogue's order
    // however the user clicked, and ids that the catalogue lacks drop out.
    const tools = CONFIGURABLE_AGENT_TOOLS.filter((tool) => wanted.includes(tool.id));
    this.update({ customTools: tools.map((tool) => tool.id).join(',') });
  }

  protected addPath(event?: Event): void {
    // Enter must not also save the form around the editor.
    event?.preventDefault();
    event?.stopPropagation();
    const path = this.pathDraft().trim();
    // The draft is emptied even if the path is blank or already listed. In both cases nothing is
    // emitted.
    this.pathDraft.set('');
    const paths = this.protectedPaths();
    if (path && !paths.includes(path)) this.setProtectedPaths([...paths, path]);
  }

  protected removePath(pattern: string): void {
    this.setProtectedPaths(this.protectedPaths().filter((path) => path !== pattern));
  }

  protected restoreDefaultPaths(): void {
    // A Set keeps the first place of each path, so the user's order stays and only missing
    // defaults are appended.
    this.setProtectedPaths([...new Set([...this.protectedPaths(), ...DEFAULT_PROTECTED_PATHS])]);
  }

  private setProtectedPaths(paths: readonly string[]): void {
    this.update({ protectedPaths: paths.join('\n') });
  }
}
