#pragma once

#include <gtest/gtest.h>

#include "platform/options.h"

// Tests of ions in matter start with the default options and leave them behind.
class MatterTest : public testing::Test
{
protected:
    void SetUp() override { Options() = {}; }
    void TearDown() override { Options() = {}; }
};
