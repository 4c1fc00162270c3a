#pragma once

#include "Mouths.h"

class Surroundings;

// Adds the mouths of openings in round surfaces, which are found by their rims.
void AddRoundMouths(const Surroundings& around, double radius, double resolution, const Outside& outside,
                    std::vector<Mouth>& mouths);
