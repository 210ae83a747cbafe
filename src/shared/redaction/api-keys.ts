/**
 * The forms in which services issue their keys. Words of ordinary texts begin in the same way, so
 * each form has its full length.
 */
const FORMS = [
  // AI services
  /sk-(?=[\w-]*\d)(?=[\w-]*\w{16})[\w-]{20,}/,
  /(?:gsk|hf|r8)_[A-Za-z\d]{30,}/,
  /(?:xai|pplx|tvly)-[\w-]{24,}/,
  // Code and packages
  /gh[pousr]_[A-Za-z\d]{30,}/,
  /github_pat_\w{22,}/,
  /gl(?:pat|dt|rt|cbt|ptt|ft|soat|agent)-[\w.-]{20,}/,
  /npm_[A-Za-z\d]{36}/,
  /pypi-[\w-]{50,}/,
  /dckr_pat_[\w-]{20,}/,
  /ATATT[\w=-]{50,}/,
  // Clouds
  /(?:AKIA|ASIA|ABIA|ACCA)[A-Z\d]{16}/,
  /AIza[\w-]{35}/,
  /ya29\.[\w-]{20,}/,
  /GOCSPX-[\w-]{20,}/,
  /do[opr]_v1_[a-f\d]{64}/,
  /hvs\.[\w-]{20,}/,
  /dapi[a-f\d]{32}/,
  /sb[ps]_[a-f\d]{40}/,
  // Payments, mail, chats, documents
  /(?:sk|pk|rk)_(?:live|test)_\w{16,}/,
  /whsec_[\w+/=]{24,}/,
  /shp(?:at|ca|pa|ss)_[a-fA-F\d]{32}/,
  /SG\.[\w-]{16,}\.[\w-]{16,}/,
  /key-[a-f\d]{32}/,
  /(?:SK|AC)[a-f\d]{32}/,
  /(?:xox[a-z]|xapp)-(?=[\w-]*\d)[\w-]{10,}/,
  /\d{8,10}:AA[\w-]{33}/,
  /(?:ntn|figd)_[\w-]{30,}/,
  /lin_api_\w{30,}/,
];

export const API_KEYS = new RegExp(
  `(?<![\\w-])(?:${FORMS.map(({ source }) => source).join('|')})(?![\\w-])`,
  'g',
);
