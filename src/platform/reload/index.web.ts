export const reloadApp = (): void => {
  location.reload();
};

/** As `reloadApp`, at home. */
export const startOver = (): void => {
  location.replace('/');
};
