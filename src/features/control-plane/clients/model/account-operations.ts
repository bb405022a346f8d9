// Every operation of the account service that the app knows by name. Bodies are the callers'.
import { expandPath, plainPath, type TemplateParams } from '../../../../../shared/agent-contract/request-path';

const accountOperations = {
  // Signing in and out
  sendLoginCode: 'POST /api/v1/auth/sms/send',
  loginByPassword: 'POST /api/v1/auth/login/password',
  loginByCode: 'POST /api/v1/auth/login/code',
  resetPassword: 'POST /api/v1/auth/password/reset',
  refreshSession: 'POST /oauth/token',
  requestDeactivate: 'POST /api/v1/account/deactivate',
  createQrLoginTicket: 'POST /api/v1/auth/qr/ticket',
  getQrLoginTicket: 'GET /api/v1/auth/qr/ticket/{id}{?t}',
  scanQrTicket: 'POST /api/v1/auth/qr/ticket/{id}/scan',
  confirmQrTicket: 'POST /api/v1/auth/qr/ticket/{id}/confirm',
  exchangeQrTicket: 'POST /api/v1/auth/qr/ticket/{id}/exchange',

  // The user and the devices that are signed in
  getProfile: 'GET /api/v1/user/profile',
  updateNickname: 'PATCH /api/v1/user/profile',
  setOrvoID: 'PUT /api/v1/user/orvo-id',
  uploadAvatar: 'POST /api/v1/user/avatar/upload',
  updatePrivacy: 'PUT /api/v1/user/privacy',
  getDeviceSessions: 'GET /api/v1/device-sessions',
  registerDeviceSession: 'POST /api/v1/device-sessions/current',
  linkBindingGrant: 'POST /oauth/link-binding/grant',
  getSupportContact: 'GET /api/v1/user/help-center/customer-service',
  /** The one that the cloud server answers. */
  getNewSessionPromptTips: 'GET /api/v1/prompt-tips/new-session{?revision}',

  // Credits
  getPointBalance: 'GET /api/v1/user/points',
  getBillingStatement: 'GET /api/v1/billing/statement{?service_id,app_id,limit,cursor}',
  getRechargeProducts: 'GET /api/v1/billing/recharge-products',
  createPaymentOrder: 'POST /api/v1/billing/payment-orders',
  getPaymentOrder: 'GET /api/v1/billing/payment-orders/{id}{?t}',
  confirmAppleIap: 'POST /api/v1/billing/apple-iap/confirm',

  // Other people
  searchUsers: 'GET /api/v1/user/search{?q,type,cursor,limit}',
  getOtherProfile: 'GET /api/v1/user/{id}/profile',
  getRelationships: 'GET /api/v1/user/relationships{?type,cursor,limit,target_user_id}',
  getRelationship: 'GET /api/v1/user/relationship/{id}',
  getPresence: 'GET /api/v1/user/presence/{id}',
  follow: 'POST /api/v1/user/follow',
  unfollow: 'DELETE /api/v1/user/follow',
  removeFollower: 'DELETE /api/v1/user/follower',
  deleteFriend: 'DELETE /api/v1/user/friend',
  setRemark: 'PUT /api/v1/user/remark',
  blockUser: 'POST /api/v1/user/block',
  unblockUser: 'DELETE /api/v1/user/block',
  getBlocks: 'GET /api/v1/user/blocks',
  getNotifications: 'GET /api/v1/user/notifications{?cursor,limit}',
  getFollowRequests: 'GET /api/v1/user/follow-requests{?box}',
  approveFollowRequest: 'POST /api/v1/user/follow-requests/{id}/approve',
  declineFollowRequest: 'POST /api/v1/user/follow-requests/{id}/decline',
  withdrawFollowRequest: 'DELETE /api/v1/user/follow-requests/{id}',

  // Cards and invitations
  getCardConversations: 'GET /api/v1/user/cards/conversations{?box}',
  getCardsWith: 'GET /api/v1/user/cards/with/{id}',
  getCard: 'GET /api/v1/user/cards/{id}',
  getCardBadge: 'GET /api/v1/user/cards/badge',
  sendCard: 'POST /api/v1/user/cards',
  markCardsReadWith: 'POST /api/v1/user/cards/read-with',
  markCardRead: 'POST /api/v1/user/cards/{id}/read',
  acceptCard: 'POST /api/v1/user/cards/{id}/accept',
  declineCard: 'POST /api/v1/user/cards/{id}/decline',
  dismissCard: 'POST /api/v1/user/cards/{id}/dismiss',
  createInviteLink: 'POST /api/v1/user/invite-links',
  resolveInviteLink: 'GET /api/v1/public/invite-links/{id}',
  claimInviteLink: 'POST /api/v1/user/invite-links/claim',
  revokeInviteLink: 'DELETE /api/v1/user/invite-links/{id}',

  // Groups
  getGroups: 'GET /api/v1/user/friends/groups{?limit}',
  getGroupInvites: 'GET /api/v1/user/friends/groups/invites',
  getGroup: 'GET /api/v1/user/friends/groups/{id}',
  getGroupMessages: 'GET /api/v1/user/friends/groups/{id}/messages{?limit}',
  createGroup: 'POST /api/v1/user/friends/groups',
  acceptGroupInvite: 'POST /api/v1/user/friends/groups/invites/{id}/accept',
  declineGroupInvite: 'POST /api/v1/user/friends/groups/invites/{id}/decline',
  sendGroupMessage: 'POST /api/v1/user/friends/groups/{id}/messages',
  leaveGroup: 'POST /api/v1/user/friends/groups/{id}/leave',
} as const;

export type AccountOperationId = keyof typeof accountOperations;
export type AccountOperationParams<Id extends AccountOperationId> = TemplateParams<(typeof accountOperations)[Id]>;

export function buildAccountOperation<Id extends AccountOperationId>(
  operationId: Id,
  params: AccountOperationParams<Id>,
): { readonly method: string; readonly path: string } {
  const [method = '', template = ''] = accountOperations[operationId].split(' ');
  return { method, path: plainPath(expandPath(template, params)) };
}
