import { oneOf } from '#shared/one-of';
import type { PrerequisiteBlock, SandboxInfo } from '#shared/worker-calls/build';

export const SANDBOX_MODES = ['auto', 'container', 'native'] as const;
export type SandboxMode = (typeof SANDBOX_MODES)[number];

export const SANDBOX_ENGINES = ['auto', 'docker', 'podman'] as const;
export type SandboxEngine = (typeof SANDBOX_ENGINES)[number];

export const normaliseSandboxMode = (value: unknown): SandboxMode =>
  oneOf(value, SANDBOX_MODES, 'auto');

export const normaliseSandboxEngine = (value: unknown): SandboxEngine =>
  oneOf(value, SANDBOX_ENGINES, 'auto');

/** Where commands run, or why the container that was asked for cannot be had. */
export interface SandboxResolution {
  readonly info: SandboxInfo;
  readonly blocked?: PrerequisiteBlock;
}

/** The first that fits the name of an adapter or a framework, in lower case. */
const IMAGES: readonly (readonly [name: RegExp, image: string])[] = [
  [/angular|react|vue|next|node|nestjs/, 'node:22-bookworm'],
  [/python|django|flask|fastapi/, 'python:3.12-bookworm'],
  [/^go$/, 'golang:1.23-bookworm'],
  [/^rust$/, 'rust:1.83-bookworm'],
  [/maven/, 'maven:3.9-eclipse-temurin-21'],
  [/gradle/, 'gradle:8.11-jdk21'],
  [/\.net/, 'mcr.microsoft.com/dotnet/sdk:8.0'],
  // PHP with Composer, which the image of PHP alone lacks.
  [/^php$/, 'composer:2.8'],
  [/^ruby$/, 'ruby:3.3-bookworm'],
];

export function containerImageForAdapter(
  adapterName: string,
  customImage?: string | null,
): string | undefined {
  const name = adapterName.toLowerCase();
  return customImage?.trim() || IMAGES.find(([fits]) => fits.test(name))?.[1];
}

/** What to tell the user who asks for a container where none can run. */
export const sandboxUnavailableBlock = (reason: string): PrerequisiteBlock => ({
  kind: 'environment_setup',
  tool: 'container-runtime',
  title: 'Container sandbox required',
  summary: reason,
  detectedFrom: 'Orvane Sandbox engine detection',
  installSteps: [
    'Install Docker Desktop or Podman Desktop.',
    'Start the container engine and wait until it is healthy.',
    'Run `docker version` or `podman version` to verify the engine is available.',
    'Return to Orvane and rerun the workflow.',
  ],
  verifyCommand: 'docker version',
  tokenSavingReason:
    'The build cannot start in forced container mode until a container engine is available.',
});
