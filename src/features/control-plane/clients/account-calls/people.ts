// Other people: who follows whom, requests and blocks.
import { cardIdentityOf } from '../model/account-replies';
import { fields, items, type AskAccount } from './account-caller';

type AboutOneUser = 'unfollow' | 'blockUser' | 'unblockUser' | 'removeFollower' | 'deleteFriend';
type AnswersRequest = 'approveFollowRequest' | 'declineFollowRequest' | 'withdrawFollowRequest';

export const peopleCalls = (ask: AskAccount) => {
  const aboutUser = (operation: AboutOneUser) => (baseUrl: string, token: string, userId: string) =>
    fields(ask(baseUrl, operation, {}, { user_id: userId }, { token }));
  const answerRequest = (operation: AnswersRequest) => (baseUrl: string, token: string, id: string) =>
    fields(ask(baseUrl, operation, { id }, undefined, { token }));

  return {
    followUser: (baseUrl: string, token: string, userId: string, message = '') =>
      fields(ask(baseUrl, 'follow', {}, { user_id: userId, message }, { token })),
    unfollowUser: aboutUser('unfollow'),
    blockUser: aboutUser('blockUser'),
    unblockUser: aboutUser('unblockUser'),
    removeFollower: aboutUser('removeFollower'),
    deleteFriend: aboutUser('deleteFriend'),
    updateRemark: (baseUrl: string, token: string, userId: string, remark: string) =>
      fields(ask(baseUrl, 'setRemark', {}, { user_id: userId, remark }, { token })),

    getRelationships: (baseUrl: string, token: string, type: string) =>
      items(ask(baseUrl, 'getRelationships', { type }, undefined, { token })),
    getRelationship: (baseUrl: string, token: string, id: string) => fields(ask(baseUrl, 'getRelationship', { id }, undefined, { token })),
    searchUsers: (baseUrl: string, token: string, q: string, type: string) =>
      items(ask(baseUrl, 'searchUsers', { q, type }, undefined, { token })),
    getOtherProfile: (baseUrl: string, token: string, id: string) => fields(ask(baseUrl, 'getOtherProfile', { id }, undefined, { token })),
    getUserPresence: (baseUrl: string, token: string, id: string) => fields(ask(baseUrl, 'getPresence', { id }, undefined, { token })),
    /** How the signed-in user appears to others. */
    getMyCardInfo: async (baseUrl: string, token: string) => cardIdentityOf(await ask(baseUrl, 'getProfile', {}, undefined, { token })),

    getNotifications: (baseUrl: string, token: string) => items(ask(baseUrl, 'getNotifications', {}, undefined, { token })),
    listFollowRequests: (baseUrl: string, token: string, box: string) =>
      items(ask(baseUrl, 'getFollowRequests', { box }, undefined, { token })),
    approveFollowRequest: answerRequest('approveFollowRequest'),
    declineFollowRequest: answerRequest('declineFollowRequest'),
    withdrawFollowRequest: answerRequest('withdrawFollowRequest'),
  };
};
