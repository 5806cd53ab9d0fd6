// Model planning: brings the pictures of all models in a frame up to date, on several threads, before they are painted.
#pragma once

namespace zq::platform::job_pool {
class Pool;
}

namespace zq::app {

struct MatchModels;

// For the draw list as it is; afterwards it is ready for `draw_world_bands`.
void plan_model_draws(MatchModels& models, platform::job_pool::Pool* pool);

}  // namespace zq::app
