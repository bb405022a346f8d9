export { HeavyPoolPage as default } from '../src/components/heavy-pool/HeavyPoolPage';
