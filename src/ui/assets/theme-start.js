// Runs before anything is drawn, so that the first frame has the colours of the window's address.
{
  const wanted = new URLSearchParams(location.search);
  const theme = wanted.get('theme') || 'orvane-brand';
  const mode = wanted.get('mode') || 'dark';
  document.body.className = `qx-theme-${theme}-${mode}`;
}
