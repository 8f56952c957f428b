import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { plainSigns } from '@/ui/utilities/plainSigns'
import type { EventDetails, Price } from './Event'

export interface Currency {
  id: number
  code: string
}

/** Parts the usual currencies from the list of all; nobody can choose it. */
export const SEPARATOR = '---'

const codes = `EUR CHF USD ${SEPARATOR}
  AED AFN ALL AMD ANG AOA ARS AUD AWG AZN BAM BBD BDT BGN BHD BIF BMD BND BOB BOV BRL BSD BTN BWP BYN BYR BZD CAD CDF
  CHE CHF CHW CLF CLP CNY COP COU CRC CUC CUP CVE CZK DJF DKK DOP DZD EGP ERN ETB EUR FJD FKP GBP GEL GHS GIP GMD GNF
  GTQ GYD HKD HNL HRK HTG HUF IDR ILS INR IQD IRR ISK JMD JOD JPY KES KGS KHR KMF KPW KRW KWD KYD KZT LAK LBP LKR LRD
  LSL LYD MAD MDL MGA MKD MMK MNT MOP MRO MUR MVR MWK MXN MXV MYR MZN NAD NGN NIO NOK NPR NZD OMR PAB PEN PGK PHP PKR
  PLN PYG QAR RON RSD RUB RWF SAR SBD SCR SDG SEK SGD SHP SLL SOS SRD SSP STD SVC SYP SZL THB TJS TMT TND TOP TRY TTD
  TWD TZS UAH UGX USD USN UYI UYU UZS VEF VND VUV WST XAF XCD XDR XOF XPF XSU XUA YER ZAR ZMW ZWL`

/** The usual ones first, then all by their code. */
export const getCurrencyList = (): Currency[] => codes.split(/\s+/).map((code, id) => ({ id, code }))

/** What somebody has typed as a price, with a comma or a point before the cents. Phones dictate "€12.50", Swiss write "1'250.–". */
export function readAmount(text: string): number | undefined {
  const [figures = ''] = /-?[.,]?\d.*/.exec(plainSigns(text).replace(/[.,'’\s](?=\d{3})/g, '')) ?? []
  const amount = parseFloat(figures.replace(',', '.'))
  return Number.isNaN(amount) ? undefined : amount
}

/** A price as people write it: 12,50, but 12. */
export const showAmount = (amount: number, options?: Intl.NumberFormatOptions) =>
  amount.toLocaleString(ZvLanguageService.getLanguage(), {
    minimumFractionDigits: Number.isInteger(amount) ? 0 : 2,
    ...options,
  })

/** What an event costs, with its currency; nothing for a free one. */
export function priceOf({
  options,
  price: { amount, currency } = {} as Price,
}: Pick<EventDetails, 'options' | 'price'>) {
  return options?.payable && amount !== undefined ? `${showAmount(amount)}\u00A0${currency}` : undefined
}
