/** Excel puts a CSV file into columns by the separator of its country: ";" where the comma belongs to numbers. */
export const csvSeparator = () => ((0.5).toLocaleString().includes(',') ? ';' : ',')
