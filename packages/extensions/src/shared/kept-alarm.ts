export interface KeptAlarm {
  readonly name: string
  readonly scheduledTime: number
  readonly periodInMinutes?: number
  readonly persistAcrossSessions?: boolean
}
