#include "transport/spread.h"

#include <algorithm>

Spread::Ray Spread::Along(int coordinate)
{
    Ray ray{};
    ray[coordinate] = 1;
    return ray;
}

void Spread::Clear()
{
    count = 0;
    normal = {};
}

Spread::Term& Spread::Add(const Ray& ray)
{
    if (count == terms.size()) terms.emplace_back();
    Term& term = terms[count++];
    term.ray = ray;
    return term;
}

static void AddProducts(Spread::Covariance& sum, const Spread::Ray& ray, double variance)
{
    for (int i = 0; i < Spread::CoordinateCount; ++i)
        for (int k = 0; k < Spread::CoordinateCount; ++k) sum[i][k] += variance * ray[i] * ray[k];
}

void Spread::AddNormal(const Ray& ofOneSigma) { AddProducts(normal, ofOneSigma, 1); }

void Spread::MakeNormal(Term& term)
{
    const double sigma = term.shape.GetSigma();
    AddProducts(normal, term.ray, sigma * sigma);
    term.ray = {};
}

Spread::Covariance Spread::GetCovariance()
{
    Covariance sum = normal;
    for (Term& term : *this) {
        const double sigma = term.shape.GetSigma();
        AddProducts(sum, term.ray, sigma * sigma);
    }
    return sum;
}
