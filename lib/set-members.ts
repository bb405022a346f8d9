// Sets that nobody changes: a newer one follows, and it is the very same set when nothing is to change.

export function withMember<Member>(set: ReadonlySet<Member>, member: Member): ReadonlySet<Member> {
  return set.has(member) ? set : new Set(set).add(member);
}

export function withoutMembers<Member>(set: ReadonlySet<Member>, members: readonly Member[]): ReadonlySet<Member> {
  return members.some((member) => set.has(member)) ? new Set([...set].filter((member) => !members.includes(member))) : set;
}
