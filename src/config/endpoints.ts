/**
 * Endpoints that the platform can move one by one, with their whole paths. They stand apart from the families, since the
 * app's start has no use for them.
 */
const paths = {
  productReviews: import.meta.env.VITE_PRODUCT_REVIEWS_API,
  reviewSummary: import.meta.env.VITE_REVIEW_SUMMARY_API,
  createReview: import.meta.env.VITE_CREATE_REVIEW_API,
  createAdditionalReview: import.meta.env.VITE_CREATE_ADDITIONAL_REVIEW_API,
  reviewDetail: import.meta.env.VITE_REVIEW_DETAIL_API,
  subOrderReviews: import.meta.env.VITE_SUB_ORDER_REVIEWS_API,
  myReviews: import.meta.env.VITE_MY_REVIEWS_API,
  /** "{supplierId}" stands for the supplier's id */
  supplierProducts: import.meta.env.VITE_SUPPLIER_PRODUCTS_API,
}

/** `.env` has a value for every setting. */
export const endpoints = paths as Readonly<Record<keyof typeof paths, string>>
