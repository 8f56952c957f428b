/**
 * The number that a new record gets from its sender, once: the server knows it again by that when it is sent a second
 * time, after a lost answer or after the app has died. No two people or tabs draw the same.
 */
export const newCmId = () => `${Date.now()}${Math.random().toString(36).slice(2)}`
