#pragma once

#include <utility>

// Another value for a variable, for the length of a scope.
template <class T>
class Temporarily {
public:
    Temporarily(T& variable, T value) : variable(variable), old(std::exchange(variable, std::move(value))) {}
    ~Temporarily() { variable = std::move(old); }
    Temporarily(const Temporarily&) = delete;

private:
    T& variable;
    T old;
};
