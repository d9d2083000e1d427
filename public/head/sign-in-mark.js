// Whoever comes back from a provider's page without a code has given up: a stranger's link must not sign them in.
// `src/account/sign-in/provider-sign-in.ts` sets the mark, and loads seconds later.
try {
  if (!new URLSearchParams(location.search).has('quarl_auth')) sessionStorage.removeItem('quarl_auth_left');
} catch {
  // Without session storage there is no mark.
}
