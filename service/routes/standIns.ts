/**
 * Replaces external hosts from which the page itself requests data. The page uses these routes unless the build configures the real
 * ones.
 */
import { caller } from '../http/caller';
import { boolean, optional, text } from '../http/parameters';
import { plainPage, Reply } from '../http/replies';
import { route } from '../http/route';
import { asanaProjects, asanaWorkspaces } from '../imports/sampleAccounts';
import { consentPage, demandToken } from '../standIns/consent';
import teamsHostPage from '../standIns/teamsHost.html?raw';
import teamsHostScript from '../standIns/teamsHost.js?raw';
import teamsSdk from '../standIns/teamsSdk.js?raw';

export default [
  route('GET /stand-ins/trello/1/authorize', 'public', { handle: () => consentPage('trello') }),
  route('GET /stand-ins/trello/1/members/me', 'public', {
    query: { token: text },
    handle({ query }) {
      demandToken('trello', query.token);
      return { id: 'sample', fullName: 'Sample account' };
    },
  }),

  route('GET /stand-ins/asana/api/1.0/users/me', 'public', {
    handle() {
      demandToken('asana', caller().unknownToken);
      return { data: { gid: '1', name: 'Sample account', workspaces: asanaWorkspaces } };
    },
  }),
  route('GET /stand-ins/asana/api/1.0/projects', 'public', {
    query: { workspace: text, archived: optional(boolean) },
    handle({ query }) {
      demandToken('asana', caller().unknownToken);
      const projects = asanaProjects().filter(
        ({ workspace, archived }) => workspace === query.workspace && archived === (query.archived ?? archived),
      );
      return { data: projects.map(({ id, name }) => ({ gid: id, name })) };
    },
  }),

  route('GET /stand-ins/teams', 'public', {
    handle: () => plainPage('Team chat', teamsHostPage, { script: teamsHostScript, hasFrames: true }),
  }),
  route('GET /stand-ins/teams/sdk.js', 'public', {
    handle: () => new Reply(teamsSdk, { 'content-type': 'text/javascript; charset=utf-8' }),
  }),
];
