/* Code that is hard to cut into functions, or to tell from a wait. Each case is given the address of a flag that another thread
   raises, and of a word behind it that stays zero. */
    .set noreorder
    .set noat
    .text

    /* What is called directly somewhere starts a function, whatever runs over it. */
    .macro starts name
    .subsection 1
    jal \name
    nop
    .subsection 0
\name:
    .endm

    .macro load_entry table, index
    li $t0, 4 * \index
    lui $at, %hi(\table)
    addu $at, $at, $t0
    lw $t0, %lo(\table)($at)
    .endm

    .macro table name, entries:vararg
    .data
\name: .word \entries
    .text
    .endm

/* Waits. */

    starts loads_in_a_likely_slot
    lw $v0, 0($a0)
1:  beqzl $v0, 1b
    lw $v0, 0($a0)
    jr $ra
    nop

    starts loads_in_a_slot
    lw $v0, 0($a0)
1:  beqz $v0, 1b
    lw $v0, 0($a0)
    jr $ra
    nop

    starts makes_the_address_in_the_slot
    move $v0, $a0
1:  lw $v0, 0($v0)
    beqzl $v0, 1b
    lui $v0, 0x8090
    jr $ra
    nop

    starts tests_a_round_later
    li $t6, 0
1:  andi $v0, $t6, 1
    beqzl $v0, 1b
    lbu $t6, 3($a0)
    jr $ra
    nop

    starts loads_what_it_compares_with_in_the_slot
    li $t6, 0
1:  lw $v0, 0($a0)
    beql $v0, $t6, 1b
    lw $t6, 4($a0)
    jr $ra
    nop

    starts enters_its_wait_in_the_middle    /* and has another loop around it */
    li $t0, 2
1:  b 3f
    addiu $t0, $t0, -1
2:  nop
3:  lw $v0, 0($a0)
    beqz $v0, 2b
    nop
    bnez $t0, 1b
    nop
    jr $ra
    nop

    starts counts_while_it_waits
1:  lw $v0, 0($a0)
    beqz $v0, 1b
    addiu $v1, $v1, 1
    jr $ra
    nop

    starts steps_past_its_limit
    li $t0, 0
    li $t1, 101
1:  lw $v0, 0($a0)
    bnez $v0, 2f
    addiu $t0, $t0, 2
    bne $t0, $t1, 1b
    nop
2:  jr $ra
    nop

    starts counts_away_from_its_limit
    li $t0, 0
1:  lw $v0, 0($a0)
    bnez $v0, 2f
    addiu $t0, $t0, -1
    slti $at, $t0, 100
    bnez $at, 1b
    nop
2:  jr $ra
    nop

    starts stores_while_it_waits
1:  lw $v0, 0($a0)
    beqz $v0, 1b
    sw $v0, 8($a0)
    jr $ra
    nop

    starts waits_across_two_pieces
    lw $v0, 0($a0)
    starts second_piece
    beqz $v0, waits_across_two_pieces
    nop
    jr $ra
    nop

    starts starts_its_timeout_again
1:  li $t0, 100000
2:  lw $v0, 0($a0)
    bnez $v0, 3f
    addiu $t0, $t0, -1
    bnez $t0, 2b
    nop
    lw $t1, 4($a0)
    addiu $t1, $t1, 1
    b 1b
    sw $t1, 4($a0)
3:  jr $ra
    nop

    starts rests_for_ever
1:  nop
    b 1b
    nop

/* No waits. */

    starts jumps_back_to_a_shared_return
    b 2f
    nop
1:  jr $ra
    li $v0, 7
2:  lw $v0, 0($a0)
    beqz $v0, 1b
    nop
    jr $ra
    nop

    starts follows_a_list
    la $t0, list
1:  lw $v0, 4($t0)
    lw $t0, 0($t0)
    bnez $t0, 1b
    nop
    jr $ra
    nop
    table list, list + 8, 8, 0, 9

    starts swaps_its_counters               /* each depends on itself only after two rounds */
    li $t0, 5
    li $t1, 5
1:  lw $v0, 0($a0)
    addiu $t2, $t0, -1
    move $t0, $t1
    bnez $t2, 1b
    move $t1, $t2
    jr $ra
    nop

    starts works_for_long
    lui $t0, 0x0200
1:  addiu $t0, $t0, -1
    bnez $t0, 1b
    sw $t0, 8($a0)
    jr $ra
    lw $v0, 0($a0)

    starts runs_many_short_loops
    li $s0, 0x400
1:  li $t0, -1
2:  lw $v0, 0($a0)
    bnez $t0, 2b
    srl $t0, $t0, 1
    move $s1, $ra
    jal returns
    addiu $s0, $s0, -1
    bnez $s0, 1b
    move $ra, $s1
    starts returns
    jr $ra
    nop

/* Tables that are longer than they look. */

    starts has_another_function_in_its_table
    load_entry with_another_function, 2
    jr $t0
    li $v1, 5
1:  jr $ra
    li $v0, 0
2:  jr $ra
    addiu $v0, $v1, 30
    table with_another_function, 1b, returns, 2b

    starts has_a_gap_in_its_table
    load_entry with_a_gap, 2
    li $t1, 7
    li $t2, 5
    jr $t0
    mult $t1, $t2
1:  jr $ra
    li $v0, 0
2:  jr $ra
    mflo $v0
    table with_a_gap, 1b, 0, 2b

    starts jumps_into_the_gap
    load_entry with_another_gap, 1
    jr $t0
    nop
1:  jr $ra
    nop
    table with_another_gap, 1b, 0

    starts chooses_one_of_two_tables
    la $at, first_table
    bnez $a0, 1f
    li $t0, 0
    la $at, second_table
1:  addu $at, $at, $t0
    lw $t0, 0($at)
    jr $t0
    li $v1, 5
2:  jr $ra
    addiu $v0, $v1, 30
3:  jr $ra
    li $v0, 0
    table first_table, 2b
    table second_table, 3b, 0

/* Cuts through a function. */

    starts multiplies_before_a_jump
    li $t0, 6
    li $t1, 7
    j 1f
    mult $t0, $t1
1:  jr $ra
    mflo $v0

    starts multiplies_before_an_unknown_table
    la $t0, 1f
    li $t1, 0x80000016
    li $t2, 2
    jr $t0
    multu $t1, $t2
1:  nop
    mflo $v0
    mfhi $v1
    jr $ra
    subu $v0, $v0, $v1

    starts compares_before_a_shared_tail
    mtc1 $zero, $f0
    lui $t0, 0x3F80
    mtc1 $t0, $f2
    b shared_tail
    c.lt.s $f0, $f2
    starts shared_tail
    bc1t 1f
    li $v0, 1
    li $v0, 0
1:  jr $ra
    nop

    starts runs_into_the_next_function
    li $t0, 6
    li $t1, 7
    mult $t0, $t1
    starts only_passes_it_on
    li $t0, 0
    starts takes_the_product
    jr $ra
    mflo $v0

    starts calls_what_begins_with_nop
    move $s0, $ra
    jal 1f
    nop
    move $ra, $s0
    jr $ra
    nop
1:  nop
    jr $ra
    li $v0, 3

    starts ends_in_the_next_function
    li $v0, 3
    jr $ra
    starts adds_three
    addiu $v0, $v0, 3
    jr $ra
    nop

/* Registers that live in the PC's own. */

    starts keeps_the_upper_half_of_a_double
    li $t0, 3
    mtc1 $t0, $f2
    cvt.d.w $f4, $f2
    bnez $a0, 1f
    nop
    mtc1 $zero, $f2
1:  mtc1 $t0, $f4
    trunc.w.d $f6, $f4
    jr $ra
    mfc1 $v0, $f6

    starts left_empty
    .space 128

    .subsection 2
end_of_code:
