// Stands in for the team chat's client SDK. It calls the host page directly, which the browser allows on the same origin only:
// no other site that frames or opens the client is handed a token.
(() => {
  function getHost() {
    const host = window.parent.teamsHost ?? window.opener?.teamsHost;
    if (!host) throw new Error('This page runs outside the team chat. Open /stand-ins/teams.');
    return host;
  }
  const forward = (...names) => Object.fromEntries(names.map((name) => [name, async (value) => getHost()[name](value)]));

  window.microsoftTeams = {
    app: { initialize: async () => void getHost(), ...forward('getContext') },
    pages: { ...forward('getConfig'), config: forward('setConfig', 'registerOnSaveHandler', 'setValidityState') },
    authentication: forward('authenticate', 'notifySuccess', 'notifyFailure'),
  };
})();
