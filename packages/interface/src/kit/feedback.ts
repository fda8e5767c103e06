/** How long a button shows that it has copied something. */
export const COPY_FEEDBACK_MILLIS = 1200
