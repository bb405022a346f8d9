// Cards that people send each other, and links that invite.
import { fieldsOf, numberOr } from '../../../../../lib/json';
import { fields, items, LARGEST_TALK, type AskAccount } from './account-caller';

interface CardToSend {
  readonly to: readonly string[];
  readonly type: string;
  readonly text?: string;
  readonly payload?: string;
  /** Seconds; 0 for no end. */
  readonly expiresIn?: number;
}

type AnswersCard = 'markCardRead' | 'acceptCard' | 'declineCard' | 'dismissCard';

export const cardCalls = (ask: AskAccount) => {
  const answerCard = (operation: AnswersCard) => (baseUrl: string, token: string, id: string) =>
    fields(ask(baseUrl, operation, { id }, undefined, { token }));

  return {
    getCardConversations: (baseUrl: string, token: string, box: string) =>
      items(ask(baseUrl, 'getCardConversations', { box }, undefined, { token, largestReply: LARGEST_TALK })),
    getCardsWith: (baseUrl: string, token: string, id: string) =>
      items(ask(baseUrl, 'getCardsWith', { id }, undefined, { token, largestReply: LARGEST_TALK })),
    getCard: (baseUrl: string, token: string, id: string) => fields(ask(baseUrl, 'getCard', { id }, undefined, { token })),
    async getCardBadge(baseUrl: string, token: string) {
      const { unread_cards, pending_requests } = fieldsOf(await ask(baseUrl, 'getCardBadge', {}, undefined, { token }));
      return { unread_cards: numberOr(unread_cards, 0), pending_requests: numberOr(pending_requests, 0) };
    },
    sendCard: (baseUrl: string, token: string, { to, type, text = '', payload = '', expiresIn = 0 }: CardToSend) =>
      fields(ask(baseUrl, 'sendCard', {}, { to, type, text, payload, expires_in: expiresIn }, { token })),
    markCardsReadWith: (baseUrl: string, token: string, peerId: string) =>
      fields(ask(baseUrl, 'markCardsReadWith', {}, { peer_id: peerId }, { token })),
    markCardRead: answerCard('markCardRead'),
    acceptCard: answerCard('acceptCard'),
    declineCard: answerCard('declineCard'),
    dismissCard: answerCard('dismissCard'),

    createInviteLink: (baseUrl: string, token: string) => fields(ask(baseUrl, 'createInviteLink', {}, undefined, { token })),
    resolveInviteLink: (baseUrl: string, id: string) => fields(ask(baseUrl, 'resolveInviteLink', { id })),
    claimInviteLink: (baseUrl: string, token: string, ticket: string) => fields(ask(baseUrl, 'claimInviteLink', {}, { ticket }, { token })),
    revokeInviteLink: (baseUrl: string, token: string, id: string) =>
      fields(ask(baseUrl, 'revokeInviteLink', { id }, undefined, { token })),
  };
};
