// Permissions, questions and stops: one write each, never repeated.

export interface Answers {
  /** The computer asks the next part of a question that the user has already answered as a whole. */
  answerNext(sessionId: string, question: unknown): Promise<void>;
  respondToPermission(requestId: string, decision: string): Promise<void>;
  respondToQuestion(requestId: string, answer: unknown): Promise<void>;
  stopGeneration(sessionId: string): Promise<void>;
}
