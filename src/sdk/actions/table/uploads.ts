import { typed } from '../../../shared/utils/validateParameters';
import type { UncheckedPayloads } from '../../contracts/actionPayloads';
import type { ActionDefinitions, Identifiers } from '../../types';
import { action, actionWith, type FamilyTools, getErrorMessageForFileUpload } from '../actionHandler';

const aFile = typed<File>('object');
const optionalText = { type: ['string', 'undefined'] } as const;
const number = { type: 'number' } as const;

/** Some uploads return an array with one item. */
const firstOf = (response: unknown) => [response].flat()[0];

/** Actions that upload files without an entry, and the images of users, organizations, workspaces and lists. */
export default ({ tavrinFetch, uploadFile }: FamilyTools) => {
  const { buildUrl } = tavrinFetch;

  /** Returns the record that the image belongs to. If an earlier attempt succeeded, it arrives by push instead. */
  const uploadPicture = (url: string, payload: { file: File; uuid?: string }) =>
    uploadFile<unknown>(url, { ...payload, readStored: async () => null });

  /** Builds the actions that upload and remove a picture at one URL. */
  function makePictureActions(resource: 'CURRENT_USER' | 'ORGANIZATION' | 'WORKSPACE' | 'LIST', path: string) {
    const urlOf = ({ id }: Identifiers) => buildUrl(path, { id });
    return {
      upload: action({
        resource,
        publishType: 'CHANGED',
        payloadValidation: { file: aFile, uuid: optionalText },
        save: (_data, identifiers, payload) => uploadPicture(urlOf(identifiers), payload),
        getErrorMessage: getErrorMessageForFileUpload,
      }),
      remove: action({ resource, publishType: 'CHANGED', save: (_data, identifiers) => tavrinFetch.delete(urlOf(identifiers)) }),
    };
  }
  const coverOfUser = makePictureActions('CURRENT_USER', 'users/me/cover');
  const [imageOfOrganization, coverOfOrganization, imageOfWorkspace, coverOfWorkspace, imageOfList, coverOfList] = [
    makePictureActions('ORGANIZATION', 'organizations/:id/image'),
    makePictureActions('ORGANIZATION', 'organizations/:id/cover'),
    makePictureActions('WORKSPACE', 'workspaces/:id/image'),
    makePictureActions('WORKSPACE', 'workspaces/:id/cover'),
    makePictureActions('LIST', 'lists/:id/image'),
    makePictureActions('LIST', 'lists/:id/cover'),
  ];
  const failedToUpdateUser = () => ({ translateId: 'STORE.ERROR_MESSAGES.USER_UPDATE_FAILED' });

  return {
    UPLOAD_PROFILE_IMAGE: actionWith<UncheckedPayloads['UPLOAD_PROFILE_IMAGE']>()({
      resource: 'CURRENT_USER',
      publishType: 'CHANGED',
      save: (_data, _identifiers, payload) => uploadPicture('users/me/image', payload),
      getErrorMessage: failedToUpdateUser,
    }),

    UPLOAD_USER_FILE: actionWith<UncheckedPayloads['UPLOAD_USER_FILE']>()({
      resource: 'NO_RESOURCE',
      publishType: 'ADDED',
      save: async (_data, _identifiers, payload) => firstOf(await uploadFile('files', payload)),
      getErrorMessage: failedToUpdateUser,
    }),

    UPLOAD_LIST_FILE: actionWith<UncheckedPayloads['UPLOAD_LIST_FILE']>()({
      resource: 'LIST_FILE',
      publishType: 'ADDED',
      identifierValidation: { listId: number },
      save: (_data, { listId }, payload) => uploadFile(buildUrl('lists/:listAllId/files', { listAllId: listId }), payload),
      getErrorMessage: getErrorMessageForFileUpload,
    }),

    UPLOAD_FILE_FOR_ELEMENT: action({
      resource: 'LIST_FILE',
      publishType: 'ADDED',
      identifierValidation: { listId: number },
      payloadValidation: { file: aFile, elementUUID: { type: 'string' }, uuid: optionalText },
      async save(_data, { listId }, { elementUUID, ...payload }) {
        const url = buildUrl('lists/:listAllId/elements/:elementAllId/files', { listAllId: listId, elementAllId: elementUUID });
        return firstOf(await uploadFile(url, payload));
      },
      getErrorMessage: getErrorMessageForFileUpload,
    }),

    UPLOAD_ORGANIZATION_IMAGE: imageOfOrganization.upload,
    UPLOAD_WORKSPACE_IMAGE: imageOfWorkspace.upload,
    UPLOAD_LIST_IMAGE: imageOfList.upload,
    DELETE_ORGANIZATION_IMAGE: imageOfOrganization.remove,
    DELETE_WORKSPACE_IMAGE: imageOfWorkspace.remove,
    DELETE_LIST_IMAGE: imageOfList.remove,
    UPLOAD_CURRENT_USER_COVER_IMAGE: coverOfUser.upload,
    UPLOAD_ORGANIZATION_COVER_IMAGE: coverOfOrganization.upload,
    UPLOAD_WORKSPACE_COVER_IMAGE: coverOfWorkspace.upload,
    UPLOAD_LIST_COVER_IMAGE: coverOfList.upload,
    DELETE_CURRENT_USER_COVER_IMAGE: coverOfUser.remove,
    DELETE_ORGANIZATION_COVER_IMAGE: coverOfOrganization.remove,
    DELETE_WORKSPACE_COVER_IMAGE: coverOfWorkspace.remove,
    DELETE_LIST_COVER_IMAGE: coverOfList.remove,
  } satisfies ActionDefinitions;
};
