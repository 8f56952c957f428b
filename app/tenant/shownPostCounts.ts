/** How many posts a start page shows where nobody has chosen a number. */
export const getDefaultDashboardArticleCount = () => ({ desktop: 4, mobile: 2 })
