/** Excel puts a CSV file into columns by the separator of its country: "," only where numbers have it between the thousands. */
export const csvSeparator = () => ((12_345).toLocaleString().includes(',') ? ',' : ';')
