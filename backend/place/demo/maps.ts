/*
 * Puts two maps into a demo tenant: one of sites with written locations, and one of colleagues
 * that has only two meeting points of its own. Short tuples are turned into full entries, and each
 * map starts from the same common settings, which its own fields override. The second map has user
 * locations switched on, so `mapService` adds the people when it answers.
 */
import type { MapEntry, MapView } from '@/place/data/Map'
import type { Multilingual } from '@/shell/records'
import { both, people } from '../../frame/people'
import type { Tenant } from '../../frame/tenant'
import { mapsOf } from '../mapService'

/**
 * Latitude comes before longitude. `more` is copied into the text of each language.
 */
type Site = [typeId: string, title: Multilingual, address: string, latitude: number, longitude: number, more?: object]

/**
 * The type ids must be among the `types` of map m1 in `addMaps`.
 */
const sites: Site[] = [
  [
    'm1t1',
    both('Zentrale', 'Head office'),
    'Hafenstraße 12, Hamburg',
    53.5461,
    9.9661,
    {
      phone: '+49 40 5550100',
      email: 'office@demo.example',
      link: 'https://demo.example/hamburg',
      description: 'Mo–Fr 8–17',
    },
  ],
  ['m1t2', both('Lager Kai 3', 'Store at quay 3'), 'Am Kai 3, Hamburg', 53.5437, 9.9995],
  ['m1t2', both('Werkstatt', 'Workshop'), 'Am Kai 5, Hamburg', 53.5439, 9.9989],
  ['m1t1', both('Büro Berlin', 'Berlin office'), 'Lindenweg 8, Berlin', 52.5163, 13.3777, { phone: '+49 30 5550200' }],
  ['m1t1', both('Büro Wien', 'Vienna office'), 'Ringgasse 5, Wien', 48.2082, 16.3738],
  ['m1t2', both('Lager Süd', 'Southern store'), 'Isarweg 17, München', 48.1351, 11.582],
  ['m1t1', both('Büro Köln', 'Cologne office'), 'Domplatz 1, Köln', 50.9413, 6.9583],
  ['m1t2', both('Lager Ost', 'Eastern store'), 'Messeallee 40, Leipzig', 51.3397, 12.3731],
]

/**
 * Ids follow the position, counted from 1: the second site of m1 becomes 'm1e2'. Inserting a row
 * in the middle therefore renames those after it. Title differs by language, while address,
 * coordinates and extras are repeated in each.
 */
const entriesOf = (mapId: string, list: Site[]): MapEntry[] =>
  list.map(([typeId, title, address, latitude, longitude, more], index) => ({
    entryId: `${mapId}e${index + 1}`,
    typeId,
    infos: Object.fromEntries(
      Object.entries(title).map(([language, name]) => [
        language,
        { title: name, address, latitude, longitude, ...more },
      ]),
    ),
  }))

/**
 * Spread first in each map, so whatever follows wins. The copy is shallow: both maps hold the same
 * reader and owner restriction objects, and changing one in place would change the other.
 */
const common = {
  activeInInternalArea: true,
  activeInPublicArea: false,
  favorite: false,
  userLocationEnabled: false,
  readerRestriction: people('ug4'),
  authorRestriction: people(),
  ownerRestriction: people('u1'),
}

export function addMaps(tenant: Tenant) {
  const places: MapView = {
    ...common,
    id: 'm1',
    names: both('Standorte', 'Sites'),
    activeInPublicArea: true,
    authorRestriction: people('u2', 'u3'),
    types: [
      { typeId: 'm1t1', color: '#0b7a75', names: both('Büro', 'Office') },
      { typeId: 'm1t2', color: '#b4481e', names: both('Lager', 'Store') },
    ],
    entries: entriesOf('m1', sites),
  }
  // `customFieldId` names the profile field, and each `multiSelectAttributeId` the option of it
  // that gives a person that type. The meeting point has no option, so `userLocations` never picks
  // it for a person.
  const colleagues: MapView = {
    ...common,
    id: 'm2',
    names: both('Kolleginnen und Kollegen', 'Colleagues'),
    userLocationEnabled: true,
    customFieldId: '2',
    types: [
      { typeId: 'm2t1', color: '#4b4fa8', names: both('Berlin', 'Berlin'), multiSelectAttributeId: '2' },
      { typeId: 'm2t2', color: '#0b7a75', names: both('Hamburg', 'Hamburg'), multiSelectAttributeId: '12' },
      { typeId: 'm2t3', color: '#b4481e', names: both('Wien', 'Vienna'), multiSelectAttributeId: '21' },
      { typeId: 'm2t4', color: '#6d6d6d', names: both('Treffpunkt', 'Meeting point') },
    ],
    entries: entriesOf('m2', [
      ['m2t4', both('Kantine', 'Canteen'), 'Hafenstraße 14, Hamburg', 53.5463, 9.9669],
      ['m2t4', both('Bootshaus', 'Boathouse'), 'An der Alster 9, Hamburg', 53.5611, 10.0047],
    ]),
  }
  for (const map of [places, colleagues]) mapsOf(tenant).set(map.id, map)
}
