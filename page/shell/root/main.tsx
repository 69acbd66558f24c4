import { createRoot } from 'react-dom/client';
import { GroundPage } from './GroundPage';

createRoot(document.getElementById('root')!).render(<GroundPage />);
