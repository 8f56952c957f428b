import { landscapePicture } from '../../document/ownPictures'
import type { DemoPost } from './posts'

export const newsPosts = (): DemoPost[] => [
  {
    id: 'c1a26',
    when: '120',
    by: 'u3',
    texts: {
      de: { heading: 'Sturmwarnung: Kai 4 gesperrt', contentText: '<p>Bitte Fahrzeuge rechtzeitig umparken.</p>' },
      en: { heading: 'Storm warning: quay 4 closed', contentText: '<p>Please move your cars in time.</p>' },
    },
    more: { importantEnabled: true, pinEnabled: true },
  },
  {
    id: 'c1a25',
    when: '1 15:30',
    by: 'u3',
    picture: landscapePicture(1, 0.5),
    texts: { de: { heading: 'Erster Anlauf', contentText: '<p>Das größte Schiff.</p>' } },
    likes: 'u1 u2 u4',
    comments: [['90', 'u5', 'Danke!', 'u1']],
  },
  {
    id: 'c1a20',
    when: '19 09:30',
    by: 'u3',
    texts: { de: { heading: 'Hafenfest' } },
    files: ['cd1', 'cd2'],
    more: { publicEnabled: true },
  },
]
