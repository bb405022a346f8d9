// The session that has everything in it: each way in which a turn can fail, then one turn with every kind of row.
import type { Session } from '../sessions/session';
import { failures } from '../turns/errors';
import { gallery } from '../turns/gallery';
import type { Story } from './project';

const TITLE = '陈列室';

export const showroom: Story = {
  title: TITLE,
  hoursAgo: 49,
  turns: [
    ...Object.entries(failures).map(([name, failure]) => ({ user: `失败 ${name}`, steps: [failure] })),
    { user: TITLE, steps: gallery },
  ],
};

/** Whatever is asked there, it shows everything again. */
export const isShowroom = ({ title }: Pick<Session, 'title'>) => title === TITLE;
