/*
 * Builds, once at load, a table that describes the data types of an HTTP API, with example values.
 * Each entry has a description and either `members`, pairs of a value and its text, or `is`, the
 * name of a type or a record of fields. A field holds a type, a text and often an example; a `?`
 * at the end of its key marks it as optional. The helpers come first because the table calls and
 * spreads them while it is built. Type names such as `Email[]` are plain strings that refer to
 * other keys of the table, so renaming a key means changing them too.
 */
import { omit, range, upperFirst } from 'lodash-es';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { CODES } from '../../shared/records';
import { roles } from '../../shared/roles';
import type { Fields, TypeNotation } from './notation';

/** Converts names such as "LIST_AND_WORKSPACE_MEMBERS" and "listOwner" into words. */
const inWords = (name: string) =>
  `${upperFirst(
    name
      .replace(/([a-z])([A-Z])/g, '$1 $2')
      .replaceAll('_', ' ')
      .toLowerCase(),
  )}.`;

/** Takes the values from the constants that client and server use, so that the documentation stays correct. */
const enumOf = <Name extends string>(
  description: string,
  codes: Record<Name, string | number>,
  texts: Partial<Record<NoInfer<Name>, string>> = {},
): TypeNotation => ({
  description,
  members: Object.entries<string | number>(codes).map(([name, value]) => [value, texts[name as Name] ?? inWords(name)]),
});

/**
 * The end of lodash `range` is exclusive, hence `last + 1`: `numbered('FP', 3)` runs over 1, 2 and
 * 3 and gives `FP1`, `FP2`, `FP3`. Numbers are not padded, so `CAMPMON10` follows `CAMPMON9`. With
 * `last` 0 the range is empty and no code results, but a negative `last` is not harmless:
 * `range(1, 0)` counts down and gives `[1]`, so -1 would still yield one code. A run with gaps
 * cannot be made here and has to be spelled out.
 */
const numbered = (prefix: string, last: number) => range(1, last + 1).map((number) => `${prefix}${number}`);

/**
 * The order here is the order in which `ErrorCode` shows its members; nothing sorts it, so `C2`,
 * `C3` and `C16` stand after `C19`. The list is kept by hand: a code added to `TavrinErrorCodes`
 * stays out of the documentation until it is entered here, and one entered twice appears twice.
 * The runs of S, C and A skip numbers (`S5`, `C4`, `A4`), which `numbered` would put in. `split('
 * ')` needs exactly one space between codes, as a second one would produce an empty code.
 */
const documentedErrorCodes = [
  ...'S1 S2 S3 S4 S6 S7 C1 C5 C6 C7 C8 C9 C10 C11 C12 C13 C14 C15 C17 C18 C19 C2 C3 C16 D1 D2 E1 E2 E3 A1 A2 A3 A5 A6 A7 A8 FT1'.split(' '),
  ...numbered('FP', 3),
  ...numbered('FORM', 7),
  ...numbered('CAMPMON', 12),
  'REM1',
  ...numbered('EMAIL', 8),
  ...numbered('2FA', 3),
  'OAUTH1',
];
/**
 * Searches by the `code` property, since the keys of `TavrinErrorCodes` are names such as
 * `UNKNOWN_ERROR`. The comparison is exact, and the first match wins if two records share a code.
 * For a listed code without a record `find` gives undefined, `?.` passes that on and `??` turns it
 * into "Reserved.", so a mistyped code raises no error but is shown as reserved. An empty
 * description would be kept, as `??` replaces only null and undefined. The parameter hides the
 * module's constant `code`, which belongs to the unknown error.
 */
const describeErrorCode = (code: string) =>
  Object.values(TavrinErrorCodes).find((error) => error.code === code)?.description ?? 'Reserved.';

/**
 * These four become the examples in `KelbroError`, so the documented error follows the shared
 * record when that changes. `description` is used twice there, as the example of `message` and of
 * `description`. Without an `UNKNOWN_ERROR` the destructuring would throw and the module would not
 * load. Take care with such plain names: in the table `description:` is an ordinary key, while
 * `description` as an item of an array is this constant. In `enumOf` and `inWords` the parameters
 * `description` and `name` hide the constants.
 */
const { code, statusCode, name, description } = TavrinErrorCodes.UNKNOWN_ERROR;
/**
 * One fixed moment serves as the example of `created_at`, `updated_at` and `registered_at`, and
 * the text of `DateString` quotes it as the model of the format. It therefore has to keep the
 * three digits of milliseconds and the closing `Z` for UTC. As a literal, and not the current
 * time, it keeps these examples the same at each load.
 */
const timestamp = '2026-03-05T08:00:00.000Z';

/**
 * Returns a record with a single field, to be spread into `is`. The numbers tie the examples
 * together: the `User` is 12, and `Access`, `Activity` and `List` name 12 as holder, author and
 * owner; the `List` is 5, and the `Element` and the `Entry` have `listId` 5. When such a number
 * changes in a call, the references to it have to change as well. Numbers need to differ only
 * within one kind of resource, so `Background` can be 5 too.
 */
const id = (example: number): Fields => ({ id: ['ID', 'Assigned by the server.', example] });
/**
 * Separate from `identifiers` for the types that have no ShortID: `Access`, `Activity`, `Webhook`
 * and the notifications combine it with `id`, and `Checklist` uses it alone, having no numeric ID.
 * An example must be a version 4 UUID, as the `UUID` entry promises: the third group begins with 4
 * and the fourth with 8, 9, a or b, as in `48e2-9f3d`.
 */
const uuid = (example: string): Fields => ({ uuid: ['UUID', 'Unique across all resources.', example] });
/**
 * For resources that have all three identifiers named by `AllId`. A ShortID example has to keep
 * the rule of its type, 7 to 14 letters and digits with at least one letter. Some examples recur
 * and must change together: the `List` has the ShortID and the UUID that the `ShortID` and `UUID`
 * entries show, and the ShortID of the `File` is also the end of its `fileUrl`. Both string
 * parameters have the same type, so the compiler does not notice when they are swapped.
 */
const identifiers = (number: number, shortId: string, uuidExample: string): Fields => ({
  ...id(number),
  shortId: ['ShortID', 'For use in URLs.', shortId],
  ...uuid(uuidExample),
});
/**
 * For records without an archived state: `Access` and `Notification` spread this directly, the
 * others get it through `timestamps`. Spreading copies the keys but not the arrays behind them, so
 * the types share the same field arrays and changing one in place would change it for all of them.
 * A key that is written after the spread replaces the one from here, which is the way to give a
 * single type another text or example.
 */
const createdAndUpdated: Fields = {
  created_at: ['DateString', 'When it was created.', timestamp],
  updated_at: ['DateString', 'When it changed last.', timestamp],
};
/**
 * For resources that can be archived, such as `List`, `Entry` and `Workspace`. A moment in
 * `deprecated_at` means archived, and null means in use, so the example shows a resource that is
 * not archived. The null is a real example value and must not be dropped as if it were empty: a
 * field with only two items, such as `visibility` of `List`, states no example at all.
 */
const timestamps: Fields = {
  ...createdAndUpdated,
  deprecated_at: ['DateString', 'When it was archived, or `null`.', null],
};
/**
 * Shared by `List` and `Workspace`. The two fields are null independently of each other: the
 * example has a colour but no classes, so a reader of the API cannot conclude from one that the
 * other is set. Where the spread stands in a record decides where the fields appear; in `List`
 * they follow `itemNamePlural` and precede `visibility`.
 */
const icon: Fields = {
  iconClassNames: ['string', 'The CSS classes of the icon, or `null`.', null],
  iconColor: ['string', 'The colour of the icon, or `null`.', '#2f5fc4'],
};
/**
 * Used twice: as the whole of `MinNotification`, and as the first part of `Notification`, which
 * adds the type, the receiver, the sender and the timestamps. A field added here therefore appears
 * in both. `isNew` and `isRead` are two separate steps, so a notification that has been seen but
 * not marked has both false. The example refers to others in the table: workspace 45, list 5,
 * entry 230 and activity 4711, whose type is `COMMENT` there too. That value is read from `CODES`,
 * so it follows the constant.
 */
const minimalNotification: Fields = {
  ...id(812),
  ...uuid('b1f4c9de-2a63-4f0b-8d57-7c90e3a4b215'),
  isNew: ['boolean', 'The user has not seen it yet.', true],
  isRead: ['boolean', 'The user has marked it as read.', false],
  workspaceId: ['ID', 'The workspace that it is about, or `null`.', 45],
  listId: ['ID', 'The list that it is about, or `null`.', 5],
  listEntryId: ['ID', 'The entry that it is about, or `null`.', 230],
  activityId: ['ID', 'The activity that caused it, or `null`.', 4711],
  activityType: ['ActivityType', 'The type of that activity, or `null`.', CODES.activityTypes.COMMENT],
};

/** In the order of the menu. */
export const typeNotations: Record<string, TypeNotation> = {
  ID: { description: 'A positive integer that the server assigns. Unique among resources of one kind.', is: 'number' },
  ShortID: { description: '7 to 14 letters and digits, at least one of them a letter. Used in URLs.', is: 'string', example: 'Hk3pZq9Xw' },
  UUID: {
    description: 'A version 4 UUID (RFC 4122). A client may choose it when it creates a resource.',
    is: 'string',
    example: '9d2b7c1e-54af-4e36-b0c8-1a6f3e8d2c90',
  },
  AllId: { description: 'The ID, the ShortID or the UUID of a resource: any of the three.', is: 'string' },
  DateString: { description: `An ISO 8601 timestamp in UTC with milliseconds, such as \`${timestamp}\`.`, is: 'string' },
  ErrorCode: {
    description: 'Identifies an error. Compare the code, not the texts. More codes may be added.',
    members: documentedErrorCodes.map((value) => [value, describeErrorCode(value)]),
  },
  KelbroError: {
    description: 'Every failed request has this record under the key `error`.',
    is: {
      name: ['string', 'A short title.', name],
      code: ['ErrorCode', 'What to compare.', code],
      statusCode: ['number', 'The HTTP status of the response.', statusCode],
      message: ['string', 'What went wrong in this request.', description],
      description: ['string', 'What the code means.', description],
    },
  },
  RoleID: {
    description: 'A role is a fixed set of rights on a list, a workspace or an organization.',
    members: Object.keys(roles).map((role) => [role, inWords(role)]),
  },
  LoginProvider: {
    description: 'An outside account with which a user signs in.',
    members: ['google', 'apple', 'microsoft', 'facebook', 'trello'].map((provider) => [provider, inWords(provider)]),
  },
  AccessType: enumOf('The kind of resource that an access opens.', CODES.accessTypes),
  Access: {
    description: 'Gives a user or a group a role on one resource.',
    is: {
      ...id(77),
      ...uuid('6e8a1b34-90cd-4a7f-a2e5-48d7f0c3b961'),
      'userId?': ['ID', 'The holder, or `null` when a group holds it.', 12],
      'groupId?': ['ID', 'The group that holds it, or `null`.', null],
      resourceType: ['AccessType', 'The kind of resource.'],
      resourceId: ['ID', 'The list, workspace or organization.', 5],
      roleId: ['RoleID', 'What the holder may do.', 'listAdmin'],
      ...createdAndUpdated,
    },
  },
  FilterKeys: {
    description: 'The key under which a filter term holds the value to compare with. It depends on the category of the element.',
    members: [
      ['text', 'Text fields.'],
      ['link', 'Link fields.'],
      ['checked', 'Checkboxes: `selected` or `notSelected`.'],
      ['numberFrom', 'Numbers and formulas: the value, or the lower end of a range.'],
      ['numberTo', 'Numbers and formulas: the upper end of a range.'],
      ['dateType', 'Dates: a DateFilterTermModus.'],
      ['dateFrom', 'Dates: the start of a custom range, as a timestamp or a day.'],
      ['dateTo', 'Dates: the end of a custom range. A day is included.'],
      ['filterCategories', 'Categories: the IDs of labels.'],
      ['filterPersons', 'Persons: the IDs of users.'],
      ['filterReferences', 'References and dependencies: the UUIDs of entries.'],
    ],
  },
  ElementCategoryGroup: {
    description: 'The two kinds of element categories, told apart by `isStatic`.',
    members: [
      ['control', 'A field that users create and fill.'],
      ['static', 'A column that every entry has, such as its creation time. The server fills it.'],
    ],
  },
  ElementCategory: {
    description: 'The type of an element: text, number, date and so on.',
    is: {
      ...id(1),
      name: ['string', 'The name of the type.', 'Textfield'],
      isStatic: ['boolean', 'Users cannot create, change or remove elements of this type.', false],
      singleton: ['boolean', 'A list has at most one such element.', false],
      filterKeys: ['string[]', 'The FilterKeys of a term on such an element.', ['text']],
      businessDataDefinition: ['object', "The suffixes of an entry's value keys, with their types.", { text: { type: 'text' } }],
      canSet: ['boolean', 'The value can be set for many entries at once.', true],
    },
  },
  Element: {
    description: 'A field of a list.',
    is: {
      ...identifiers(31, 'Tq7mWc2Ln', '0c5e9f72-1b48-4d3a-8e61-b7a24d90f5c3'),
      listId: ['ID', 'The list that it belongs to.', 5],
      name: ['string', 'The name that users see.', 'Name'],
      description: ['string', 'An explanation, or `null`.', null],
      elementcategory: ['ID', 'Its ElementCategory.', 1],
      isPrimary: ['boolean', "Its text is the entries' title.", true],
      sortOrder: ['number', 'Its place among the elements, from 0.', 0],
      businessData: ['object', 'Default values for new entries, by suffix.', {}],
      elementData: ['object', 'Settings of its category, such as the labels of a categories field.', {}],
      ...timestamps,
    },
  },
  ActivityFilter: enumOf('Which activities to return.', CODES.activityFilters, {
    NONE: 'All activities.',
    COMMENTS: 'Comments only.',
    SYSTEM_MESSAGES: 'Changes only.',
  }),
  ActivityType: enumOf('What happened.', CODES.activityTypes, {
    CREATED_AT: 'Created.',
    UPDATED_AT: 'Changed.',
    DEPRECATED_AT: 'Archived.',
    RESTORED_AT: 'Restored.',
    DELETED_AT: 'Deleted for good.',
    BULK_COUNT: 'Many entries were changed at once.',
    COPIED_AT: 'Copied.',
    IMPORTED_AT: 'Imported.',
  }),
  ActivityCreatedIn: enumOf('Where an activity happened.', CODES.activityCreatedIn),
  ActivityBulkActions: enumOf('What a change of many entries did with a value.', CODES.bulkActions),
  ActivityChangedData: {
    description: 'What changed. The keys depend on the type of the activity; a changed value stands under its suffix, such as `text`.',
    is: {
      'text?': [
        {
          valueFrom: ['string', 'The value before, or `null`.', 'Mara'],
          valueTo: ['string', 'The value after, or `null`.', 'Mara Lindqvist'],
          'bulkAction?': ['ActivityBulkActions', 'Set when many entries were changed.'],
        },
        'The change of a text field.',
      ],
    },
  },
  Activity: {
    description: 'A change or a comment.',
    is: {
      ...id(4711),
      ...uuid('3f0c6a52-7d1e-4b8a-9c44-5e2b8d1f6a07'),
      type: ['ActivityType', 'What happened.', CODES.activityTypes.COMMENT],
      created_in: ['ActivityCreatedIn', 'Where it happened.', CODES.activityCreatedIn.LIST],
      message: ['string', 'The text of a comment, else `null`.', 'The tide tables of 1911 are online.'],
      changedData: ['ActivityChangedData', 'What changed, or `null`.', null],
      parentUUID: ['UUID', 'The comment that this one replies to, or `null`.', null],
      workspaceId: ['ID', 'The workspace, or `null`.', 45],
      listId: ['ID', 'The list, or `null`.', 5],
      listEntryId: ['ID', 'The entry, or `null`.', null],
      userId: ['ID', 'The author; `null` for automations and visitors.', 12],
      ...timestamps,
    },
  },
  NotificationType: enumOf('Why a user is notified.', CODES.notificationTypes),
  MinNotification: { description: 'What is needed to count notifications.', is: minimalNotification },
  Notification: {
    description: 'Tells a user of a change, a comment or a reminder.',
    is: {
      ...minimalNotification,
      notificationType: ['NotificationType', 'Why it was sent.', CODES.notificationTypes.MENTION],
      receiverId: ['ID', 'The user who gets it.', 12],
      senderId: ['ID', 'The user who caused it, or `null`.', 14],
      ...createdAndUpdated,
    },
  },
  DeviceOperatingSystem: {
    description: 'The system of a device that receives push notifications.',
    members: [
      ['iOS', 'iPhone and iPad.'],
      ['Android', 'Android phones and tablets.'],
    ],
  },
  BackgroundRole: enumOf('A special use of a background.', CODES.backgroundRoles, { USERDEFAULT: 'The default for new users.' }),
  BackgroundType: enumOf('Where a background comes from.', CODES.backgroundTypes, {
    ADMIN_COLOR: 'A colour of the catalogue.',
    ADMIN_IMAGE: 'A picture of the catalogue.',
    ADMIN_TEXTURE: 'A texture of the catalogue.',
    ADMIN_THEMES: 'The picture of a special theme.',
    USER_IMAGE: 'Uploaded by a user.',
    LIST_IMAGE: 'Uploaded for a list.',
  }),
  BackgroundTheme: enumOf('The theme that goes with a background.', CODES.backgroundThemes),
  BackgroundStyle: enumOf('How a picture fills the page.', CODES.backgroundStyles),
  Background: {
    description: 'What lies behind the page.',
    is: {
      ...id(5),
      type: ['BackgroundType', 'Where it comes from.'],
      theme: ['BackgroundTheme', 'The theme that goes with it.'],
      style: ['BackgroundStyle', 'For pictures, else `null`.', null],
      colorHex: ['string', 'Its colour, or `null`.', '#f3f0eb'],
      fileId: ['ShortID', 'Its picture, or `null`.', null],
      'role?': ['BackgroundRole', 'A special use, or `null`.', null],
    },
  },
  Checklist: {
    description: 'A checklist of an entry.',
    is: {
      ...uuid('d47a20b9-6c15-48e2-9f3d-02b5c8e1a764'),
      name: ['string', 'Its heading.', 'Before the call'],
      items: [[{ text: ['string', 'What is to do.', 'Read the notes'], checked: ['boolean', 'It is done.', false] }], 'In order.'],
      shouldCheckedItemsBeHidden: ['boolean', 'Done items are hidden.', false],
    },
  },
  Entry: {
    description:
      'An item of a list. Beside these members it has one key per value: the UUID of the element, an underscore and a suffix such as `text`, `number`, `date` or `categories`.',
    is: {
      ...identifiers(230, 'Rb4nYe8Kd', '7a91e3c5-08fd-4c27-b6a4-e3d15f9c7b82'),
      listId: ['ID', 'The list that it belongs to.', 5],
      displayString: ['string', 'Its title: the text of the primary element.', 'Mara Lindqvist'],
      sortOrder: ['number', 'Its manual place in the list.', 1],
      checklists: ['Checklist[]', 'Its checklists.', []],
      comment_count: ['number', 'How many comments it has.', 0],
      created_by: ['ID', 'Who created it; `null` for a visitor.', 12],
      ...timestamps,
    },
  },
  UpdateAction: { description: 'How a change of many entries treats the values that they have.', is: 'ActivityBulkActions' },
  File: {
    description: 'An uploaded file, or a link to one elsewhere.',
    is: {
      ...identifiers(96, 'Vm2sJa6Pf', 'e2c84f60-3b97-41d5-a8c2-69f07b3d5e14'),
      listId: ['ID', 'The list that it belongs to, or `null`.', 5],
      elementId: ['ID', 'The files field that it was uploaded for, or `null`.', 33],
      fileName: ['string', 'Its name.', 'card.png'],
      mimetype: ['string', 'Its media type.', 'image/png'],
      isImage: ['boolean', 'It can be shown as a picture.', true],
      size: ['number', 'In bytes; `null` for a link.', 48213],
      fileUrl: ['string', 'Where to download it.', '/api/v1/files/Vm2sJa6Pf'],
      ...timestamps,
    },
  },
  FilterTermModus: enumOf(
    'How a filter term compares. Add `negated: true` to a term for the opposite. Terms on dates need no modus.',
    CODES.filterTermModi,
  ),
  DateFilterTermModus: enumOf('The range that a filter term on a date means.', CODES.dateTimeFilterModi, {
    EVERYTIME: 'Any time.',
    CUSTOM: 'From `dateFrom` to `dateTo`. One of them is enough.',
  }),
  List: {
    description: 'A collection of entries with fields.',
    is: {
      ...identifiers(5, 'Hk3pZq9Xw', '9d2b7c1e-54af-4e36-b0c8-1a6f3e8d2c90'),
      workspaceId: ['ID', 'The workspace that holds it.', 45],
      name: ['string', 'Its name.', 'Address book'],
      description: ['string', 'An explanation, or `null`.', null],
      itemName: ['string', 'Its word for one entry, or `null`.', 'Contact'],
      itemNamePlural: ['string', 'Its word for several entries, or `null`.', 'Contacts'],
      ...icon,
      visibility: ['ListVisibility', 'Who sees it.'],
      isPublic: ['boolean', 'Everybody with the link sees it.', false],
      settings: ['ListSettings', 'Its settings and add-ons.'],
      backgroundId: ['ID', 'Its background, or `null`.', null],
      created_by: ['ID', 'Its owner.', 12],
      ...timestamps,
    },
  },
  ListPrototype: {
    description: 'The members of a list that a request can set. Those that are left out stay as they are.',
    is: {
      'name?': ['string', 'Its name.', 'Address book'],
      'description?': ['string', 'An explanation.', 'Everybody we work with'],
      'itemName?': ['string', 'Its word for one entry.', 'Contact'],
      'itemNamePlural?': ['string', 'Its word for several entries.', 'Contacts'],
      'settings?': ['ListSettings', 'Merged into the present settings, key by key.'],
    },
  },
  ListSettings: {
    description: 'Settings of a list. Each add-on keeps its own under a key of its name.',
    is: {
      'autoCheckSubentries?': ['boolean', 'Finishing a task finishes its subentries.', true],
      'createEntriesUsingFormViewUUID?': ['UUID', 'The form view through which entries are created, or `null`.', null],
    },
  },
  ListVisibility: enumOf('Who sees a list.', CODES.listVisibilityTypes),
  Email: {
    description: 'An e-mail address of the current user.',
    is: {
      ...id(18),
      email: ['string', 'The address.', 'mara@example.com'],
      isPrimary: ['boolean', 'Notifications go there.', true],
      isVerified: ['boolean', 'The user has confirmed it.', true],
    },
  },
  User: {
    description: 'A person with an account, or one who was invited.',
    is: {
      ...identifiers(12, 'Lw5tGh1Sb', '58b3d6a1-c27e-4f94-80db-a1c6e4f2937d'),
      username: ['string', 'Used in mentions.', 'mara'],
      fullname: ['string', 'The full name.', 'Mara Lindqvist'],
      displayname: ['string', 'The name to show.', 'Mara Lindqvist'],
      initials: ['string', 'Shown when there is no picture.', 'ML'],
      imageLink: ['string', 'The URL of the picture, or `null`.', null],
      'email?': ['string', 'The primary e-mail address, for people with whom the user shares something.', 'mara@example.com'],
      registered_at: ['DateString', 'When the user signed up; `null` while only invited.', timestamp],
      'emails?': ['Email[]', 'Only for the current user.'],
      'providers?': [[{ provider: ['LoginProvider', 'The outside account.'] }], 'Only for the current user.', []],
    },
  },
  Workspace: {
    description: 'Holds lists and has members.',
    is: {
      ...identifiers(45, 'Cx8dFu3Ze', '14f7a8c3-e650-4b1d-97a2-3c8e5d0b6f49'),
      name: ['string', 'Its name.', 'Harbour museum'],
      description: ['string', 'An explanation, or `null`.', null],
      ...icon,
      organizationId: ['ID', 'The organization that it belongs to, or `null`.', 3],
      created_by: ['ID', 'Its owner.', 12],
      'lists?': ['List[]', 'Its lists, where a route says so.', []],
      ...timestamps,
    },
  },
  WebhookTriggerType: enumOf('What fires a webhook.', omit(CODES.triggerTypes, 'NEW_NOTIFICATIONS'), {
    ENTRY_CREATED: 'An entry was created, or restored from the archive.',
    ENTRY_UPDATED: 'The values, checklists or place of an entry have changed.',
    ENTRY_DEPRECATED: 'An entry was archived, or deleted for good.',
    ENTRIES_CHANGED_FOR_ELEMENT: 'The value of a field has changed.',
  }),
  Webhook: {
    description: 'A URL that is called when something happens in a list.',
    is: {
      ...id(9),
      ...uuid('c09e5b27-41a8-4d6c-b3f0-8e72a1d94c56'),
      provider: ['string', 'The name of your integration.', 'example'],
      triggerType: ['WebhookTriggerType', 'What fires it.'],
      listId: ['ID', 'The list that it watches.', 5],
      url: ['string', 'What is called.', 'https://app.example/hooks/tavrin'],
      locale: ['string', 'The language of the texts that it gets.', 'en'],
      'hasEnded?': ['boolean', 'Whether it is no longer called, because its creator has left the list.', false],
    },
  },
};
