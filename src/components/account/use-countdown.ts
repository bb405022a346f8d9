import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';
import { RESEND_SECONDS } from './sign-in-rules';

/** The seconds until another code can be asked for, and how they begin. */
export function useCountdown() {
  const [countdown, setCountdown] = useState(0);
  const [resendAt, setResendAt] = useState(0);
  useEffect(() => {
    if (countdown === 0) return undefined;
    return clock.schedule(() => {
      // Also when the phone's clock was set back.
      setCountdown(Math.max(0, Math.min(countdown - 1, Math.ceil((resendAt - clock.wall()) / 1000))));
    }, 1000);
  }, [countdown, resendAt]);
  return {
    countdown,
    beginCountdown() {
      setResendAt(clock.wall() + RESEND_SECONDS * 1000);
      setCountdown(RESEND_SECONDS);
    },
  };
}
