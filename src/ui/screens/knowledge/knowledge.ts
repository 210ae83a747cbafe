export { ComingScreenComponent as default } from '../coming-screen';
