import { toEntryValues } from '../../src/shared/utils/entries/entryValue';
import { demand } from '../access/rights';
import { publishList } from '../access/sharing';
import { createUser } from '../auth/accounts';
import { lists } from '../db/tables';
import { makeEntries } from '../entries/changes';
import { seenBy } from '../http/caller';
import { categoryIdOf, elementsOf } from './elements';
import { makeList } from './lists';
import { makeWorkspace } from './workspaces';

/** The client's `documentationListShortId`. */
const SHORT_ID = 'documentation';

const articles = {
  'Workspaces and lists':
    'A **workspace** groups lists and the people who work on them. A **list** holds entries. Create both on the home screen.',
  'Entries and fields':
    'Type a title into the first line of a list and press Enter to add an entry. Open it to fill in its fields, or choose **Add a field**.',
  'Views and filters':
    'The tabs above a list are its **views**: the same entries, shown in different ways. A **filter** narrows what a view shows.',
  Sharing: 'Add people to a workspace or to a single list, each with a role. A **published** list can be read without signing in.',
  'Working offline': 'Changes show at once and are kept on your device. They are sent when the connection is back.',
  Editions: 'All editions work on the same lists. The edition switcher in the sidebar opens the others.',
};

/** The public list that `/documentation` leads to. Its owner has neither an e-mail address nor a password. */
export function seedDocumentation() {
  if (lists.first({ shortId: SHORT_ID })) return;
  const author = createUser({ fullname: 'Tavrin Documentation' });
  seenBy(author, () => {
    const workspace = makeWorkspace(author, { name: 'Tavrin', organizationId: author.organizationId! });
    const fields = ['Title', 'Text'].map((name) => ({ name, elementcategory: categoryIdOf('Textfield') }));
    const list = lists.update(makeList(workspace, { name: 'Documentation' }, fields).id, { shortId: SHORT_ID });
    const [title, text] = fields.map((field) => elementsOf(list.id).find(({ name }) => name === field.name)!);
    const entries = Object.entries(articles).map(([heading, markdown]) => ({
      ...toEntryValues(title, { text: heading }),
      ...toEntryValues(text, { text: markdown, textType: 'markdown' }),
    }));
    makeEntries(list, demand('createListEntries', 'list', list.id), entries);
    publishList(list, 'readOnlyListUser');
  });
}
