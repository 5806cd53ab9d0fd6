// Resource readout: the bars and numbers of energy and metal on the top bar.
#pragma once

namespace zq {
struct Unit;
}

namespace zq::app {

class Runtime;

void draw_resource_readout(Runtime&);
void draw_unit_rates(Runtime&, const Unit& unit);

}  // namespace zq::app
