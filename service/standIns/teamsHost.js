// The script of the page that stands in for the team chat. The pages in its frame and in its sign-in window call it through `teamsSdk.js`.
const STORAGE_KEY = 'stand-in-teams';
const [frame, status, stored] = ['iframe', '[role=status]', 'pre'].map((selector) => document.querySelector(selector));
const button = (id) => document.getElementById(id);

const configs = JSON.parse(localStorage.getItem(STORAGE_KEY)) ?? {
  tab: {},
  connector: { webhookUrl: 'https://chat.example.com/webhooks/harbour-crew' },
};
let instance = 'tab';
let saveHandler = null;
let signIn = null;

function showConfigs() {
  stored.textContent = JSON.stringify(configs, null, 2);
  button('content').disabled = !configs.tab.contentUrl;
}

function report(text) {
  status.textContent = text;
}

function show(nextInstance, url) {
  instance = nextInstance;
  saveHandler = null;
  button('save').disabled = true;
  report('');
  frame.src = url;
}

/** Without a sign-in window the result is one for the bot. */
function finishAuthentication(outcome, value, textForBot) {
  if (!signIn) return report(textForBot);
  const { popup, timer, ...settle } = signIn;
  signIn = null;
  clearInterval(timer);
  popup?.close();
  settle[outcome](value);
}

const fail = (reason) => finishAuthentication('reject', new Error(reason?.message ?? reason), `The bot was told of a failure: ${reason}`);

window.teamsHost = {
  getContext: () => ({ user: { id: '00000000-0000-4000-8000-000000000001' }, channelName: 'Harbour crew' }),
  getConfig: () => ({ ...configs[instance] }),
  setConfig(config) {
    Object.assign(configs[instance], config);
    localStorage.setItem(STORAGE_KEY, JSON.stringify(configs));
    showConfigs();
  },
  registerOnSaveHandler(handler) {
    saveHandler = handler;
  },
  setValidityState(isValid) {
    button('save').disabled = !isValid;
    report(isValid ? 'Ready to save.' : 'Not ready to save.');
  },
  authenticate: ({ url }) =>
    new Promise((resolve, reject) => {
      if (signIn) fail('Another sign-in has begun.');
      const popup = window.open(url, '_blank', 'width=600,height=760');
      const timer = setInterval(() => (!popup || popup.closed) && fail('The sign-in window was closed.'), 500);
      signIn = { popup, timer, resolve, reject };
    }),
  notifySuccess: (result) => finishAuthentication('resolve', { ...result }, result.logout ? 'The bot is signed out.' : 'Signed in.'),
  notifyFailure: fail,
};

button('tab').onclick = () => show('tab', '/msteams/tab/config');
button('content').onclick = () => show('tab', configs.tab.contentUrl);
button('connector').onclick = () => show('connector', '/msteams/connector/config');
button('logout').onclick = () => show('tab', '/msteams/bot/logout');
button('save').onclick = () => {
  button('save').disabled = true;
  saveHandler({
    // like the real host, it closes the configuration page after a save
    notifySuccess() {
      show(instance, 'about:blank');
      report('Saved.');
    },
    notifyFailure(reason) {
      button('save').disabled = false;
      report(`Not saved: ${reason?.description ?? reason?.message ?? reason}`);
    },
  });
};
showConfigs();
