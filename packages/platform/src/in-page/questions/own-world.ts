/*
 * Starts the three parts once each, in this order.
 */
import { relayNotifications } from "./notification-relay.ts"
import { relayQuestions, stayWithPages } from "./relay.ts"

relayQuestions()
stayWithPages()
relayNotifications()
