// The words of the friends feature in the phone's language, as it is at the moment.
import { friendFailureText } from '../../features/friends/model/friend-errors';
import { friendNotificationText, friendStateText, friendText, type FriendText } from '../../features/friends/model/friend-texts';
import { formatConversationTime, formatDateAndTime, formatTimeOfDay } from '../../features/friends/model/times';
import { clock } from '../../platform/clock';
import { locale } from '../../platform/locale';

export const mobileFriendText = (key: FriendText): string => friendText(locale.current(), key);
/** What has become of an invitation that was claimed. */
export const claimText = (status: string): string =>
  status === 'pending' ? mobileFriendText('pendingSent') : friendStateText(locale.current(), status);
export const notificationText = (kind: string): string => friendNotificationText(locale.current(), kind);
export const friendsErrorMessage = (error: unknown, fallback?: string): string => friendFailureText(locale.current(), error, fallback);
export const dateAndTime = (at: unknown): string => formatDateAndTime(at, locale.current());
export const timeOfDay = (at: unknown): string => formatTimeOfDay(at, locale.current());
export const shortTime = (at: unknown): string => formatConversationTime(at, clock.wall());
