#include "beamline/targetnames.h"

#include "beamline/block.h"

#include <algorithm>

template <class Test> static const BLOCK* FindAnywhere(Test test)
{
    const BLOCK* b = Blocks().First();
    while (b && !test(b)) b = b->GetNext();
    return b;
}

void TargetNames::Follow()
{
    std::vector<Link> now;
    for (BLOCK* b = Blocks().First(); b; b = b->GetNext()) {
        auto* owner = dynamic_cast<ClassCalculateForBlock*>(b);
        if (!owner || owner->GetTargetName().empty()) continue;
        const std::string name = owner->GetTargetName();
        const auto known = std::ranges::find_if(links, [&](const Link& l) { return l.owner == b && l.name == name; });
        const BLOCK* target = nullptr;
        if (known != links.end()) {
            target = FindAnywhere([&](const BLOCK* other) { return other == known->target; });
            owner->SetTargetName(target ? target->GetName() : "");
        } else if (!(target = owner->FindTargetBlock())) {
            // It is disabled, or stands before its owner for the time being.
            target = FindAnywhere([&](const BLOCK* other) { return other->GetName() == name; });
        }
        if (target) now.push_back({b, target, target->GetName()});
    }
    links = std::move(now);
}
