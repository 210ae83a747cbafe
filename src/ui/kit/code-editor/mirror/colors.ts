/** Of the words of a text, for light and dark windows. */
export const colors = {
  muted: 'var(--qx-text-muted)',
  keyword: 'light-dark(#7a3ab8, #c8a6ff)',
  text: 'light-dark(#0b6b39, #a5d99a)',
  value: 'light-dark(#a14a00, #f3ac75)',
  call: 'light-dark(#0a56b0, #86b9ff)',
  type: 'light-dark(#0b6872, #72d3cf)',
  name: 'light-dark(#2f5378, #b8cdea)',
  special: 'light-dark(#b02a63, #ff9fc2)',
};
