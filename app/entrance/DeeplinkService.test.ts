import { expect, it } from 'vitest'
import { addressInApp } from './DeeplinkService'

it.each([
  ['https://app.tellimora.example/register?code=ABC123', '/external/register?code=ABC123'],
  ['https://app.tellimora.example/c?c=ABC123', '/c?c=ABC123'],
  ['https://app.tellimora.example/target?groupId=g1&amp;eventId=e1', '/external/target?groupId=g1&eventId=e1'],
  ['https://app.tellimora.example/#/group/messages?groupId=g1', '/group/messages?groupId=g1'],
  ['https://app.tellimora.example/', undefined],
  ['tellimora://group/messages?groupId=g1', '/group/messages?groupId=g1'],
  ['tellimora://authorize?token=x', undefined],
  ['tellimora://', undefined],
  ['no link', undefined],
])('%s leads to %s', (link, address) => expect(addressInApp(link)).toBe(address))
