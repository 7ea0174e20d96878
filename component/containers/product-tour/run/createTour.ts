import { LumetoService } from '#core/service/lumetoService';
import { TourSandbox } from '../sandbox/tourSandbox';
import { StepActions } from '../steps/stepActions';
import { TourView } from '../view/tourView';
import '../view/roomForWords.css';
import { TourRunner } from './tourRunner';

/** Everything that a tour needs, put together. */
export function createTour(): TourRunner {
  const sandbox = new TourSandbox();
  void sandbox.prefetch();
  return new TourRunner({ view: new TourView(), sandbox, routines: new StepActions(), service: new LumetoService() });
}
