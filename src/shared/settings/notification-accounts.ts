/** Where notifications go. Passwords and addresses with a key in them are stored apart, encrypted. */
export interface EmailProvider {
  readonly id: string;
  readonly name: string;
  readonly enabled: boolean;
  readonly host: string;
  readonly port: number;
  readonly username: string;
  readonly secure: boolean;
  readonly from: string;
  readonly to: string;
}

export interface WebhookProvider {
  readonly id: string;
  readonly name: string;
  readonly type: 'slack' | 'teams' | 'webhook';
  readonly enabled: boolean;
  readonly defaultChannel?: string;
}

/** The single accounts from before there were lists of providers. */
export interface SmtpAccount {
  readonly host: string;
  readonly port: number;
  readonly username: string;
  readonly secure: boolean;
  readonly from: string;
}

export interface SlackAccount {
  readonly enabled: boolean;
  readonly defaultChannel: string;
}

/** What the settings tell of them: of a secret, only whether there is one. */
export interface NotificationSettings {
  readonly email: (SmtpAccount & { readonly hasPassword: boolean }) | null;
  readonly slack:
    (SlackAccount & { readonly hasWebhookUrl: boolean; readonly hasBotToken: boolean }) | null;
  readonly emailProviders: readonly (EmailProvider & { readonly hasPassword: boolean })[];
  readonly webhookProviders: readonly (WebhookProvider & { readonly hasUrl: boolean })[];
}

/** What a change may hold. A secret that is left out stays as it is. */
export interface NotificationUpdate {
  readonly email?: (SmtpAccount & { readonly password?: string }) | null;
  readonly slack?:
    (SlackAccount & { readonly webhookUrl?: string; readonly botToken?: string }) | null;
  readonly emailProviders?: readonly (EmailProvider & { readonly password?: string })[];
  readonly webhookProviders?: readonly (WebhookProvider & { readonly url?: string })[];
}
