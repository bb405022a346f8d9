import type { Marker } from '../projection/marker';
import type { SessionProjection } from '../projection/session-projection';
import type { ChatRow } from './chat-row';
import { shownMessageId } from './part-rows';

/** The row of a marker; it keeps the marker's id. */
export function markerToRow(projection: SessionProjection, marker: Marker): ChatRow {
  const { id } = marker;
  switch (marker.kind) {
    case 'compact': {
      const { kind, fromTokens, toTokens, compactionId } = marker;
      return { kind, id, fromTokens, toTokens, compactionId };
    }
    case 'error': {
      const { kind, cls, text, providerId, fennErrorType, messageId } = marker;
      const failed = messageId === undefined ? undefined : projection.messages.get(messageId);
      const shownId = failed === undefined ? messageId : shownMessageId(projection, failed);
      return { kind, id, cls, text, providerId, fennErrorType, messageId: shownId };
    }
    case 'notice': {
      const { kind, text, noticeKey, customType, attribution, details } = marker;
      return { kind, id, text, noticeKey, customType, attribution, details };
    }
    case 'job': {
      const { kind, jobs, segments } = marker;
      return { kind, id, jobs, segments };
    }
    case 'permission': {
      const { kind, tool, decision } = marker;
      return { kind, id, tool, decision };
    }
    case 'question': {
      const { kind, question, answered, answerPreview } = marker;
      return { kind, id, question, answered, answerPreview };
    }
    case 'fallback': {
      const { kind, rawType, text } = marker;
      return { kind, id, rawType, text };
    }
    default:
      // A newer version of the app has saved it.
      return marker;
  }
}
